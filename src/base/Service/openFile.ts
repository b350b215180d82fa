import { openFilePage } from '../Utils/openPage';
import { ZRApp } from './ZRApp';

/** The address at which the service hands out a file to be saved under this name. */
export function fileAddress(path: string, name: string): string {
  const address = ZRApp.dataSource.commonDataSource.getImageURL(path);
  // The name is the sender's, and half a character can't be encoded.
  const filename = encodeURIComponent(name.replace(/\p{Surrogate}/gu, '\ufffd'));
  return `${address}${address.includes('?') ? '&' : '?'}filename=${filename}`;
}

/** Opens a file that somebody has sent: the browser saves it under this name. */
export function openFile(path: string, name: string): void {
  openFilePage(fileAddress(path, name), ZRApp.apiClient.config.apiURL);
}
