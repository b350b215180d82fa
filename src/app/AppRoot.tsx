import { type ReactNode, useEffect } from 'react';
import { Provider } from '../base/Service/Provider';
import { ZRApp } from '../base/Service/ZRApp';
import { assetURL } from '../base/Utils/assetURL';
import { askForNotificationsLater } from './notificationWish';
import { checkOtherShell } from './otherShell';

interface AppRootProps {
  /** Draws the main page; absent in a page that was loaded logged out. */
  main?: () => ReactNode;
}

/** A login loads the page again: without the login's path, with the query that names the window's account. */
function onLogin(): void {
  console.log('登录成功！');
  askForNotificationsLater();
  window.location.href = assetURL('./index.html') + window.location.search;
}

/** Shows the login or the main page, and draws it again when the application object says so. */
export function AppRoot({ main }: AppRootProps) {
  useEffect(() => {
    ZRApp.endpoints.addOnLogin(onLogin);
    checkOtherShell();
    return () => ZRApp.endpoints.removeOnLogin(onLogin);
  }, []);

  return (
    <Provider
      create={() => ZRApp.shared}
      render={(app) => {
        if (main && app.isLogined() && window.location.pathname !== '/login') return main();
        return ZRApp.route.get('/login') ?? '没有登录模块！';
      }}
    />
  );
}
