/** `npm run bench`: prints what was measured beside its limit, and fails when something is over it. */
import { parseArgs } from 'node:util';
import { measureChatLists } from './chatLists.ts';
import { measureClient } from './client.ts';
import { report } from './figures.ts';
import { quiet } from './quiet.ts';

const { short, only } = parseArgs({
  options: { short: { type: 'boolean' }, only: { type: 'string' } },
}).values;
if (only && only !== 'lists' && only !== 'client') {
  console.error('--only takes "lists" or "client".');
  process.exit(1);
}

let good = true;
if (only !== 'lists') {
  if (!short && !(await quiet())) console.log('The machine is busy, which makes the client look slow.');
  for (const [title, figures] of await measureClient(!!short)) good = report(title, figures) && good;
}
if (only !== 'client') {
  const figures = await measureChatLists(short ? 1 : 11, !short);
  good = report('Chat lists, as multiples of the floor', figures) && good;
}
if (short) console.log('\nThe short form shows that everything runs. Compare figures of the whole one only.');
process.exit(good ? 0 : 1);
