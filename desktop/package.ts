/** `npm run package`: installers for the system that it runs on, in `desktop/dist/installers`. */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildShell, placePage } from './build.ts';
import { updateServerOf } from './core/confing.ts';
import { serviceOf, serviceProblem } from './core/contentPolicy.ts';
import { installerConfig } from './installers.ts';
import { installPackages, run, stop } from './runtime.ts';

const root = import.meta.dirname;

// Order counts: the shell's packages come first, the page is built before it is placed, and the
// check below reads the placed copy, so it judges the settings that go into the installers.
installPackages();
if (!run('npm --prefix .. run build')) stop('The page could not be built.');
await buildShell();
await placePage();
const problem = serviceProblem(serviceOf(readFileSync(join(root, 'dist/build/settings.js'), 'utf8')));
if (problem) stop(`${problem} Set serviceURL in public/settings.js.`);

const updateServer = updateServerOf(readFileSync(join(root, 'resources/app-update.yml'), 'utf8'));
// Only a warning: an empty address makes `installerConfig` set `publish` to null, and the
// installers are made all the same.
if (!updateServer)
  console.warn('resources/app-update.yml names no update server: this program will not update itself.');

const configFile = join(root, 'dist/installers.json');
const { version } = JSON.parse(readFileSync(join(root, '../package.json'), 'utf8'));
// The packager takes its configuration by path. `dist` exists by now, since the settings were just
// read from it.
writeFileSync(configFile, JSON.stringify(installerConfig(updateServer, version), null, 2));
if (!run(`npx --yes electron-builder@26.18.1 --config "${configFile}" --publish never`)) {
  stop(
    'No installers were made. The packager fetches the desktop runtime and its own tools: without access to them, name a server that has them in ELECTRON_MIRROR and ELECTRON_BUILDER_BINARIES_MIRROR.',
  );
}
