import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { net, protocol } from 'electron';
import { builtFile, pageScheme } from '../core/address.ts';
import { contentPolicy, serviceOf } from '../core/contentPolicy.ts';

/** To be called before the application is ready. */
export function registerPageScheme(): void {
  const privileges = { standard: true, secure: true, supportFetchAPI: true, stream: true };
  protocol.registerSchemesAsPrivileged([{ scheme: pageScheme, privileges }]);
}

/** Answers the installed page's requests for its own files from this folder. */
export function servePage(folder: string): void {
  const missing = () => new Response(null, { status: 404 });
  const read = async (file: string) => {
    const reply = await net.fetch(pathToFileURL(file).href);
    if (!file.endsWith('.html')) return reply;
    const policy = contentPolicy(serviceOf(await readFile(join(folder, 'settings.js'), 'utf8')));
    const headers = { 'content-type': 'text/html; charset=utf-8', 'content-security-policy': policy };
    return new Response(reply.body, { headers });
  };
  protocol.handle(pageScheme, ({ url }) => {
    const file = builtFile(folder, url);
    // Always whole: the runtime answers for a part of a file as if it were the whole one.
    return file ? read(file).catch(missing) : missing();
  });
}
