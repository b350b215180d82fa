import { pathToFileURL } from 'node:url';
import { net, protocol } from 'electron';
import { builtFile, pageScheme } from '../core/address.ts';

/** To be called before the application is ready. */
export function registerPageScheme(): void {
  const privileges = { standard: true, secure: true, supportFetchAPI: true, stream: true };
  protocol.registerSchemesAsPrivileged([{ scheme: pageScheme, privileges }]);
}

/** Answers the installed page's requests for its own files from this folder. */
export function servePage(folder: string): void {
  const missing = () => new Response(null, { status: 404 });
  protocol.handle(pageScheme, ({ url }) => {
    const file = builtFile(folder, url);
    // Always whole: the runtime answers for a part of a file as if it were the whole one.
    return file ? net.fetch(pathToFileURL(file).href).catch(missing) : missing();
  });
}
