import { Popconfirm } from 'antd';
import { Icon } from '../Components/Look/Icon';

/** The mark of a message that didn't go out; asks before it sends it again. */
export function ResendMark({ onResend }: { onResend: () => void }) {
  return (
    <Popconfirm title="是否重新发送" okText="是" cancelText="否" icon={null} onConfirm={onResend}>
      <button type="button" className="messageFail" aria-label="发送失败，重新发送">
        <Icon name="fail-solid" size={20} />
      </button>
    </Popconfirm>
  );
}
