// Settings of this installation, read before the app starts. Empty means: not set.
window.corvaleSettings = {
  // Address of the service for the page in the desktop shell, such as "https://im.example.com/api/v1/".
  serviceURL: '',
  // Address under which people open Corvale in a browser.
  publicURL: '',
  // Legal texts.
  userAgreementURL: '',
  privacyPolicyURL: '',
  // Account that answers as customer service.
  customerServiceUID: '',
  // Map service that shows a shared place. Places can't be opened without it.
  mapURL: '',
};
