import { APIClient } from '../../base/Service/APIClient';

/** Where the service's own decoration files lie: in the desktop shell another origin than the page's. */
export function serviceOrigin(): string {
  return new URL(APIClient.shared.config.apiURL, document.baseURI).origin;
}
