/*
 * Installs the shell's packages and finds or fetches the desktop runtime's program, for the
 * scripts that start or package the shell. Commands run one at a time in this folder and report
 * success as a boolean; a failure that can't be got over ends the process through `stop`.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const root = import.meta.dirname;
const runtime = join(root, 'node_modules/electron');

/** Runs a command in the shell's folder; whatever it prints is seen. */
export function run(command: string, env: NodeJS.ProcessEnv = process.env): boolean {
  // `status` is null when the command was killed by a signal, so that counts as a failure too.
  return spawnSync(command, { cwd: root, env, shell: true, stdio: 'inherit' }).status === 0;
}

export function stop(why: string): never {
  console.error(`\n${why}`);
  process.exit(1);
}

/** The shell's own packages. They come without the runtime's program. */
export function installPackages(): void {
  if (!existsSync(runtime) && !run('npm install'))
    stop("The desktop shell's packages could not be installed.");
}

/**
 * `path.txt` holds the program's path within its folder. An override replaces the folder but keeps
 * that path; without the note, `electron` is tried.
 */
function installedProgram(): string | undefined {
  const note = join(runtime, 'path.txt');
  const folder = process.env.ELECTRON_OVERRIDE_DIST_PATH ?? join(runtime, 'dist');
  const program = join(folder, existsSync(note) ? readFileSync(note, 'utf8') : 'electron');
  return existsSync(program) ? program : undefined;
}

/** The runtime's program, fetched when this machine has none. */
export function findProgram(): string {
  const installed = installedProgram();
  if (installed) return installed;
  const elsewhere =
    'Name the folder of an installed one in ELECTRON_OVERRIDE_DIST_PATH, or a server that has it in ELECTRON_MIRROR.';
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
  // 22.11 stops here, while 22.12 and 23.0 go on.
  if (major < 22 || (major === 22 && minor < 12)) {
    stop(
      `The desktop runtime is not on this machine, and fetching it needs Node.js 22.12 or newer (this is ${process.versions.node}).\n${elsewhere}`,
    );
  }
  console.log('Fetching the desktop runtime.');
  // Looked up again, since a script that ended well doesn't prove that the program is there.
  const fetched = run('node node_modules/electron/install.js') && installedProgram();
  return (
    fetched || stop(`The desktop runtime is not on this machine and could not be fetched.\n${elsewhere}`)
  );
}
