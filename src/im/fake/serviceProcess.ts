/** The local service as a process of its own, which a test can kill. Prints its address when it is ready. */
import { startService } from '../../../service/main';

const service = await startService({
  dataDir: process.env.DATA_DIR!,
  port: Number(process.env.PORT ?? 0),
  password: process.env.CORVALE_PASSWORD!,
});
console.log(service.address);

// Whoever started it holds the other end, so it never outlives a test run that was broken off.
process.stdin.resume().on('end', () => process.exit());
