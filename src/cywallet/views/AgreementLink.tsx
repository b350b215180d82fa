import { openPage } from '../../base/Utils/openPage';

/** Opens what the user agrees to by paying. */
export function AgreementLink({ url = '' }: { url?: string }) {
  return (
    <button type="button" className="zr-wallet-link" onClick={() => openPage(url)}>
      《付款授权服务协议》
    </button>
  );
}
