/*
 * Shows the consent checkbox with links to the two legal texts. The owner holds the consent and
 * hears each change through onChange, while the addresses come from the app's config at render
 * time.
 */
import { Checkbox } from 'antd';
import { toast } from '../base/Components/Look/toast';
import { ZRApp } from '../base/Service/ZRApp';
import { openPage } from '../base/Utils/openPage';

interface AgreementRowProps {
  accepted: boolean;
  onChange(accepted: boolean): void;
}

function LegalLink({ title, address }: { title: string; address: string }) {
  // A blank address, even one of spaces only, gives a notice naming the document instead of
  // opening an empty page.
  const open = () => (address.trim() ? openPage(address) : toast.info(`${title}暂未配置`));
  return (
    <button type="button" className="zr-login-link" onClick={open}>
      《{title}》
    </button>
  );
}

export function AgreementRow({ accepted, onChange }: AgreementRowProps) {
  const { userAgreementURL, privacyPolicyURL } = ZRApp.config;
  return (
    <div className="zr-login-agreement">
      <Checkbox checked={accepted} onChange={({ target }) => onChange(target.checked)}>
        我已阅读并同意
      </Checkbox>
      <LegalLink title="用户协议" address={userAgreementURL} />
      <LegalLink title="隐私协议" address={privacyPolicyURL} />
    </div>
  );
}
