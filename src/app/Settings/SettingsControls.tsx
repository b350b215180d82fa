import { Button, Switch } from 'antd';
import { Icon } from '../../base/Components/Look/Icon';

interface SettingsSwitchProps {
  checked: boolean;
  label: string;
  disabled?: boolean;
  onClick?: () => void;
}

export function SettingsSwitch({ checked, label, disabled, onClick }: SettingsSwitchProps) {
  return <Switch aria-label={label} checked={checked} disabled={disabled} onClick={onClick} />;
}

/** Stands beside a value that is one of several. */
export function SettingsSelectArrows() {
  return <Icon name="updown-solid" size={12} className="zr-settings-arrows" />;
}

/** A choice that can't be changed here; the hint says why. */
export function SettingsFixedChoice({ value, hint }: { value: string; hint: string }) {
  return (
    <Button
      className="zr-settings-fixed"
      disabled
      title={hint}
      icon={<SettingsSelectArrows />}
      iconPlacement="end"
    >
      {value}
    </Button>
  );
}
