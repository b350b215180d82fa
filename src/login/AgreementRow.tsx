import { Checkbox } from 'antd';
import { toast } from '../base/Components/Look/toast';

interface AgreementRowProps {
  accepted: boolean;
  onChange(accepted: boolean): void;
}

export function AgreementRow({ accepted, onChange }: AgreementRowProps) {
  return (
    <div className="zr-login-agreement">
      <Checkbox checked={accepted} onChange={({ target }) => onChange(target.checked)}>
        我已阅读并同意
      </Checkbox>
      <button type="button" className="zr-login-link" onClick={() => toast.info('用户协议暂未配置')}>
        《用户协议》
      </button>
      <button type="button" className="zr-login-link" onClick={() => toast.info('隐私协议暂未配置')}>
        《隐私协议》
      </button>
    </div>
  );
}
