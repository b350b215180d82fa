/*
 * Lays out the settings for the account and for storage. The caller supplies the chat password's
 * state and action and the props of the account card; the login method, the kept history and the
 * storage controls are shown as fixed or disabled.
 */
import { Button } from 'antd';
import { SettingsAccountCard, type SettingsAccountCardProps } from './SettingsAccountCard';
import { SettingsFixedChoice, SettingsSwitch } from './SettingsControls';
import { SettingsHeading, SettingsRow } from './SettingsRow';

interface AccountSettingsSectionProps extends SettingsAccountCardProps {
  /**
   * Only chooses the button's label, 修改 for true and 设置 for false; a click calls onChatPwd in both
   * cases.
   */
  chatPwdSet: boolean;
  onChatPwd: () => void;
}

/**
 * Everything but the two chat password props goes on to SettingsAccountCard, so a prop added to
 * its type reaches it without a change here.
 */
export function AccountSettingsSection({ chatPwdSet, onChatPwd, ...account }: AccountSettingsSectionProps) {
  return (
    <>
      <SettingsHeading>账号</SettingsHeading>
      <SettingsAccountCard {...account} />
      <div className="zr-settings-card">
        <SettingsRow
          title="登录方式"
          description="在本机登录Corvale需在手机Corvale中确认或扫码登录"
          control={<SettingsFixedChoice value="在手机Corvale中确认" hint="Web 端暂不支持切换登录确认方式" />}
        />
        <SettingsRow
          title="保留聊天记录"
          control={<SettingsSwitch checked disabled label="保留聊天记录" />}
        />
        <SettingsRow
          title="聊天密码"
          description="设置后，开启了聊天密码的会话需输入该密码才能查看，与手机端通用"
          control={<Button onClick={onChatPwd}>{chatPwdSet ? '修改' : '设置'}</Button>}
        />
      </div>
      <SettingsHeading>存储</SettingsHeading>
      <div className="zr-settings-card">
        <SettingsRow
          title="存储空间"
          control={
            <Button disabled title="Web 端存储空间由浏览器管理">
              管理
            </Button>
          }
        />
        <div className="zr-settings-row">
          <Button block disabled title="清空全部聊天记录能力尚未接入">
            清空全部聊天记录
          </Button>
        </div>
      </div>
    </>
  );
}
