/*
 * Shows the logged-in user with a button to the profile and one to log out. An empty name or short
 * number falls back to the uid. The login is read at each render, without a subscription.
 */
import { Button } from 'antd';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { ZRApp } from '../../base/Service/ZRApp';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { logOut } from '../logOut';

export interface SettingsAccountCardProps {
  onClose: () => void;
  onOpenProfile: () => void;
}

/** Who is logged in here, and the way out. */
export function SettingsAccountCard({ onClose, onOpenProfile }: SettingsAccountCardProps) {
  const { uid, name, shortNo } = ZRApp.loginInfo;
  // The order is fixed: the settings are told to close before the profile is asked for.
  const openProfile = () => {
    onClose();
    onOpenProfile();
  };
  return (
    <div className="zr-settings-card zr-settings-account">
      <button type="button" onClick={openProfile}>
        <ZRAvatar channel={new Channel(uid, ChannelTypePerson)} />
        <span>
          <strong>{name || uid}</strong>
          <small>苍屿号：{shortNo || uid}</small>
        </span>
      </button>
      <Button danger onClick={() => logOut()}>
        退出登录
      </Button>
    </div>
  );
}
