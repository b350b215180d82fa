/** What `startKillable` runs, with its options as JSON. */
import { startService } from '../main.ts';

const { address } = await startService(JSON.parse(process.argv[2] ?? '{}'));
console.log(address);

// Whoever started it holds the other end, so it never outlives a test run that was broken off.
process.stdin.resume().on('end', () => process.exit());
