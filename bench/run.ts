/** `npm run bench`: prints what was measured beside its limit, and fails when something is over it. */
import { parseArgs } from 'node:util';
import { measureChatLists } from './chatLists.ts';
import { measureClient } from './client.ts';
import { report } from './figures.ts';
import { measureOpeningAgain } from './openingAgain.ts';
import { quiet } from './quiet.ts';

const { short, only } = parseArgs({
  options: { short: { type: 'boolean' }, only: { type: 'string' } },
}).values;
// Checked before anything is measured: with a mistyped part no branch below would run, and the
// command would end as a success.
if (only && !['client', 'opening', 'lists'].includes(only)) {
  console.error('--only takes "client", "opening" or "lists".');
  process.exit(1);
}
const wants = (part: string) => !only || only === part;

let good = true;
if (wants('client')) {
  // Waiting for a quiet machine can take about a minute, so the short form skips it. A busy
  // machine leads to a warning, not to a failure.
  if (!short && !(await quiet())) console.log('The machine is busy, which makes the client look slow.');
  // report stands before && so that its figures are still printed once good is false; the other
  // way round it would be skipped.
  for (const [title, figures] of await measureClient(!!short)) good = report(title, figures) && good;
}
if (wants('opening')) {
  for (const scale of [1, 2]) {
    const figures = await measureOpeningAgain(!!short, scale);
    good =
      report(`Moves of messages while chats open again, ${scale} pixels to one of the page`, figures) && good;
  }
}
if (wants('lists')) {
  const figures = await measureChatLists(short ? 1 : 11, !short);
  good = report('Chat lists, as multiples of the floor', figures) && good;
}
if (short) console.log('\nThe short form shows that everything runs. Compare figures of the whole one only.');
process.exit(good ? 0 : 1);
