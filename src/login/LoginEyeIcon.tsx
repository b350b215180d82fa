import { Icon } from '../base/Components/Look/Icon';

/** Open while the password can be read. */
export function LoginEyeIcon({ open }: { open: boolean }) {
  return (
    <Icon className="zr-login-eye-icon" name={open ? 'visibility-visible' : 'visibility-hidden'} size={20} />
  );
}
