/*
 * Shows the running version with a button that checks for a newer one, and links to the two legal
 * texts; version and addresses are read from ZRApp.config at each render.
 */
import { Button } from 'antd';
import { ZRApp } from '../../base/Service/ZRApp';
import { SettingsLegalLink } from './SettingsLegalLink';
import { SettingsHeading, SettingsRow } from './SettingsRow';

interface AboutSettingsSectionProps {
  /**
   * Undefined, before any answer, gives the same button label as false.
   */
  hasNewVersion?: boolean;
  onCheckVersion: () => void;
}

export function AboutSettingsSection({ hasNewVersion, onCheckVersion }: AboutSettingsSectionProps) {
  const { appVersion, userAgreementURL, privacyPolicyURL } = ZRApp.config;
  return (
    <>
      <SettingsHeading>关于Corvale</SettingsHeading>
      <div className="zr-settings-card">
        <SettingsRow
          title="版本信息"
          description={appVersion}
          control={<Button onClick={onCheckVersion}>{hasNewVersion ? '发现新版本' : '检测更新'}</Button>}
        />
        <SettingsLegalLink title="用户协议" address={userAgreementURL} />
        <SettingsLegalLink title="隐私政策" address={privacyPolicyURL} />
      </div>
    </>
  );
}
