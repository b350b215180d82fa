/*
 * Asks for confirmation before somebody leaves the lineup, and adds the return time and reminder
 * when the capability has them. It keeps no state: the caller decides on visibility and does the
 * leaving.
 */
import { Button } from 'antd';
import { describesDialog } from '../../base/Components/Look/dialogTexts';
import { Icon } from '../../base/Components/Look/Icon';
import type { HallLeaveCapability } from '../core/records/runtime';
import { HallModal } from '../core/views/HallModal';
import './awayConfirm.css';

interface HallAwayConfirmModalProps {
  visible: boolean;
  capability?: HallLeaveCapability | null;
  /**
   * While true, both buttons are locked and the modal is told that it is busy.
   */
  saving: boolean;
  onConfirm: () => void;
  onClose: () => void;
}

export function HallAwayConfirmModal(props: HallAwayConfirmModalProps) {
  const { visible, capability, saving, onConfirm, onClose } = props;
  if (!visible) return null;
  // A capability that is null or absent simply leaves out the facts. The minutes are turned into a
  // boolean below because a bare 0 would be drawn as text.
  const { return_minutes } = capability ?? {};
  // Trimmed, so a reminder of blanks doesn't open an empty box.
  const reminder = capability?.reminder_text?.trim();
  return (
    <HallModal title="离场" width={433} busy={saving} onClose={onClose}>
      <div ref={describesDialog}>
        <strong>确认离开当前排档？</strong>
        <p className="zr-hall-leave-text">离场后，提示会持续显示在聊天输入框上方，可随时点击“立即返场”。</p>
        {(!!return_minutes || reminder) && (
          <div className="zr-hall-leave-facts">
            {!!return_minutes && (
              <p>
                <Icon name="clock" size={16} />
                <span>未手动返场时</span>
                <strong>{return_minutes} 分钟后自动结束</strong>
              </p>
            )}
            {reminder && (
              <div>
                <small>离场提醒</small>
                {reminder}
              </div>
            )}
          </div>
        )}
      </div>
      <div className="zr-hall-leave-buttons">
        <Button disabled={saving} onClick={onClose}>
          暂不离场
        </Button>
        <Button type="primary" disabled={saving} onClick={onConfirm}>
          {saving ? '离场中…' : '确认离场'}
        </Button>
      </div>
    </HallModal>
  );
}
