import { openFilePage } from '../Utils/openPage';
import { ZRApp } from './ZRApp';

/** Opens a file that somebody has sent: the browser saves it under this name. */
export function openFile(path: string, name: string): void {
  const address = ZRApp.dataSource.commonDataSource.getImageURL(path);
  // The name is the sender's, and half a character can't be encoded.
  const filename = encodeURIComponent(name.replace(/\p{Surrogate}/gu, '\ufffd'));
  openFilePage(
    `${address}${address.includes('?') ? '&' : '?'}filename=${filename}`,
    ZRApp.apiClient.config.apiURL,
  );
}
