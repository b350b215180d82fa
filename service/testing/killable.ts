/** A service in a process of its own, for tests that kill it: `killable.ts FOLDER PORT`. */
import { startService } from '../main.ts';
import { TEST_PASSWORD } from './startTestService.ts';

const [dataDir = '', port = '0'] = process.argv.slice(2);
const { address } = await startService({ dataDir, port: Number(port), password: TEST_PASSWORD });
console.log(address);
