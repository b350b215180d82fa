/*
 * Shows how the user is told of new messages and moments. Two settings can be changed here: the
 * message banners, kept on ZRApp.shared, and the moments mark, kept in the moments preferences.
 * Both are read through subscriptions rather than copied into local state, so a click writes to
 * the source and the display follows from there. The other controls are disabled and show a fixed
 * or derived value.
 */
import { Button } from 'antd';
import { useSyncExternalStore } from 'react';
import { Icon } from '../../base/Components/Look/Icon';
import {
  loadMomentsPreferences,
  saveMomentsPreferences,
  subscribeMomentsPreferences,
} from '../../base/Service/MomentsPreferences';
import { useModel } from '../../base/Service/useModel';
import { ZRApp } from '../../base/Service/ZRApp';
import { SettingsAccountCard, type SettingsAccountCardProps } from './SettingsAccountCard';
import { SettingsFixedChoice, SettingsSwitch } from './SettingsControls';
import { SettingsHeading, SettingsRow } from './SettingsRow';

/**
 * Returns the single flag and not the preferences object: useSyncExternalStore compares snapshots
 * by identity, and an object made anew on each read would make it render without end.
 */
const momentsMarked = () => loadMomentsPreferences().notificationsEnabled;

export function NotificationSettingsSection(account: SettingsAccountCardProps) {
  const moments = useSyncExternalStore(subscribeMomentsPreferences, momentsMarked);
  // The stored flag says that banners are closed, so it is turned round for display. The disabled
  // sound switch shows the same value.
  const banners = !useModel(ZRApp.shared, ({ notificationIsClose }) => notificationIsClose);

  const toggleBanners = () => {
    // No second negation is needed: with banners shown, banners is true and the closed flag
    // becomes true; with them closed, it becomes false.
    ZRApp.shared.notificationIsClose = banners;
  };

  return (
    <>
      <SettingsHeading>Corvale打开时</SettingsHeading>
      <SettingsAccountCard {...account} />
      <div className="zr-settings-card">
        <SettingsRow
          title="消息横幅"
          description="需在浏览器中允许通知；这里控制Corvale是否弹出消息横幅"
          control={<Button onClick={toggleBanners}>{banners ? '关闭横幅' : '开启横幅'}</Button>}
        />
        <SettingsRow
          title="通知显示消息详情"
          control={
            <SettingsFixedChoice
              value="显示朋友名称、群聊名称和消息内容"
              hint="消息详情显示级别暂未开放单独设置"
            />
          }
        />
        <SettingsRow
          title="新消息通知声音"
          control={<SettingsSwitch checked={banners} disabled label="新消息通知声音" />}
        />
        <SettingsRow
          title="语音和视频通话通知声音"
          // A call would be missed if it didn't ring.
          control={<SettingsSwitch checked disabled label="语音和视频通话通知声音" />}
        />
      </div>
      <SettingsHeading>通知标记</SettingsHeading>
      <p className="zr-settings-note">有内容更新时，侧边栏中该功能图标出现标记提示。</p>
      <div className="zr-settings-card">
        <SettingsRow
          title="消息"
          icon={<Icon name="message" />}
          control={<SettingsSwitch checked disabled label="消息通知标记" />}
        />
        <SettingsRow
          title="朋友圈"
          icon={<Icon name="moments" />}
          control={
            <SettingsSwitch
              checked={moments}
              label="朋友圈通知标记"
              onClick={() => saveMomentsPreferences({ notificationsEnabled: !moments })}
            />
          }
        />
      </div>
    </>
  );
}
