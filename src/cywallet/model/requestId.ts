let count = 0;

/** Names one attempt at buying coins, however often it is sent. */
export function createWalletRequestId(): string {
  count = (count + 1) % 16_777_216;
  const random = Math.random().toString(36).slice(2, 12).padEnd(10, '0');
  return `web-wallet-${Date.now().toString(36)}-${count.toString(36).padStart(5, '0')}-${random}`;
}
