/*
 * Shows the mark, app name and tagline as one labelled image, so a screen reader announces them
 * together instead of piece by piece.
 */
import { Mark } from '../base/Components/Look/Mark';
import { ZRApp } from '../base/Service/ZRApp';

const tagline = 'Every voice has its turn';

export function LoginBrandLockup() {
  const { appName } = ZRApp.config;
  return (
    <div className="zr-login-brand" role="img" aria-label={`${appName}，${tagline}`}>
      <Mark size={96} />
      <span className="zr-login-wordmark">{appName}</span>
      <span className="zr-login-tagline">{tagline}</span>
    </div>
  );
}
