/*
 * Builds the API client on first use, and keeps one account store and one recharge session for
 * each client. Screens that ask without a client get those of the shared one. A paid recharge
 * leads from the session to a refresh of the store over the same client.
 */
import { ZRApp } from '../base/Service/ZRApp';
import { StorageService } from '../base/Utils/StorageService';
import { WalletApiClient } from './api/WalletApiClient';
import { WalletAccountStore } from './state/WalletAccountStore';
import { WalletRechargeSession } from './state/WalletRechargeSession';

const getAccountUID = () => ZRApp.loginInfo.activeUID;

/** Makes something once for each client, so that all screens over it share the one. */
function perClient<Made>(make: (client: WalletApiClient) => Made): (client?: WalletApiClient) => Made {
  const made = new WeakMap<WalletApiClient, Made>();
  return (client = sharedWalletApiClient()) => {
    const known = made.get(client) ?? make(client);
    made.set(client, known);
    return known;
  };
}

let client: WalletApiClient | undefined;

/** The one of the page. */
export function sharedWalletApiClient(): WalletApiClient {
  client ??= new WalletApiClient();
  return client;
}

/**
 * Gets a function rather than the id itself, so that the store can notice a change of account.
 */
export const walletAccountStoreFor = perClient(
  (repository) => new WalletAccountStore(repository, getAccountUID),
);

export const walletRechargeSessionFor = perClient((repository) => {
  const onPaid = () => {
    // Nobody waits for this refresh, so its failure is caught here and doesn't become an unhandled
    // rejection.
    walletAccountStoreFor(repository)
      .refresh()
      .catch(() => {});
  };
  return new WalletRechargeSession({ repository, getAccountUID, storage: StorageService.shared, onPaid });
});
