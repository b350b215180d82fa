/** What an installation sets in `settings.js`, which the page reads before the app starts. */
export interface PageSettings {
  /** Absolute HTTPS address of the service ending in "/api/v1/", for the page in the desktop shell. */
  serviceURL: string;
  /** The address under which people open Corvale in a browser. */
  publicURL: string;
  userAgreementURL: string;
  privacyPolicyURL: string;
  customerServiceUID: string;
  /** The map service that shows a shared place. */
  mapURL: string;
}

declare global {
  interface Window {
    corvaleSettings?: Partial<PageSettings>;
  }
}

const given: Partial<PageSettings> =
  (typeof window === 'undefined' ? undefined : window.corvaleSettings) ?? {};

export const pageSettings: PageSettings = {
  serviceURL: given.serviceURL ?? '',
  publicURL: given.publicURL ?? '',
  userAgreementURL: given.userAgreementURL ?? '',
  privacyPolicyURL: given.privacyPolicyURL ?? '',
  customerServiceUID: given.customerServiceUID ?? '',
  mapURL: given.mapURL ?? '',
};
