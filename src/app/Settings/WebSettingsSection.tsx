/*
 * Shows the address at which others can open the app, with a button that copies it and a status
 * line that tells the outcome. Without an address a plain note takes the place of link and button.
 */
import { useState } from 'react';
import { IconButton } from '../../base/Components/Look/IconButton';
import { copyText } from '../../base/Utils/copyText';
import { publicAddress } from './publicAddress';
import { SettingsHeading, SettingsRow } from './SettingsRow';

export function WebSettingsSection() {
  const [copying, setCopying] = useState(false);
  const [status, setStatus] = useState('');
  const address = publicAddress(window.location);

  const copy = async () => {
    // The button is only marked as disabled and still takes clicks, so a second copy is refused
    // here.
    if (copying) return;
    setCopying(true);
    // Emptied first, so that the same message after a second copy is a change again, which a
    // screen reader can announce.
    setStatus('');
    try {
      await copyText(address);
      setStatus('网址已复制');
    } catch {
      setStatus('复制失败，请手动复制网址');
    }
    // Reached after a failure too, as the catch above ends it.
    setCopying(false);
  };

  const control = address ? (
    <span className="zr-settings-address">
      <a href={address} target="_blank" rel="noopener noreferrer">
        {address}
      </a>
      <IconButton
        small
        icon="copy"
        label="复制web端网址"
        title="复制网址"
        // Stays in the keyboard's reach, which a disabled button would lose.
        aria-disabled={copying}
        aria-busy={copying}
        onClick={copy}
      />
    </span>
  ) : (
    <span className="zr-settings-value">地址尚未配置</span>
  );

  return (
    <>
      <SettingsHeading>网页端</SettingsHeading>
      <div className="zr-settings-card">
        <SettingsRow title="web端网址" control={control} />
      </div>
      <p className="zr-settings-note">
        请使用浏览器访问Corvale，然后扫描二维码登录。为了您更好的体验，建议使用谷歌，火狐浏览器
      </p>
      <p className="zr-settings-status" role="status">
        {status}
      </p>
    </>
  );
}
