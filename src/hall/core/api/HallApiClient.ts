import { HallFurtherRequests } from './HallFurtherRequests';

/**
 * All requests of the halls: one family a file, each extending the one before. Every store and screen makes
 * an instance of its own or takes one as its `repository`, where a test hands in a stand-in.
 */
export class HallApiClient extends HallFurtherRequests {}
