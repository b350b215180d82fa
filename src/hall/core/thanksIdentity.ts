import { ZRApp } from '../../base/Service/ZRApp';

export const HALL_THANKS_IDENTITY_EVENT = 'zr-hall:thanks-identity';
const LONGEST_UID = 100;
let thanksIdentity: { account: string; uid: string } | undefined;

/** Remembers, for the account that is logged in, who sends thanks: nobody else's are believed. */
export function setHallThanksIdentity(systemUid: string | null | undefined): void {
  if (!systemUid || systemUid.length > LONGEST_UID) return;
  const account = ZRApp.loginInfo.activeUID;
  if (thanksIdentity?.account === account && thanksIdentity.uid === systemUid) return;
  thanksIdentity = { account, uid: systemUid };
  window.dispatchEvent(new CustomEvent(HALL_THANKS_IDENTITY_EVENT));
}

/** Empty until the service has named it. */
export function getHallThanksIdentity(): string {
  return thanksIdentity?.account === ZRApp.loginInfo.activeUID ? thanksIdentity.uid : '';
}
