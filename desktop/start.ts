/** `npm run desktop`: the shell, showing the page of the local service. */
import { spawn } from 'node:child_process';
import { buildShell, placePage } from './build.ts';
import { findProgram, installPackages, run, stop } from './runtime.ts';

const env = { NODE_ENV: 'development', ...process.env };
installPackages();
const program = findProgram();
await buildShell();
if (env.NODE_ENV === 'development') {
  // Another program may listen there.
  const answers = await fetch('http://localhost:3000/').then(
    async (reply) => (await reply.text()).includes('<title>Corvale</title>'),
    () => false,
  );
  if (!answers) stop('No Corvale answers on http://localhost:3000. Start the page first: npm run dev');
} else {
  // The shell as it is delivered, with its own copy of the page.
  if (!run('npm --prefix .. run build')) stop('The page could not be built.');
  await placePage();
}
spawn(program, [import.meta.dirname], { env, stdio: 'inherit' }).on('exit', (code) =>
  process.exit(code ?? 1),
);
