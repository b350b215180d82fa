import { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { AppSettingsDialog, type CertificationCenterProps } from '../../src/app/Settings/AppSettingsDialog';
import { KitProvider } from '../../src/base/Components/Look/KitProvider';
import { saveMomentsPreferences } from '../../src/base/Service/MomentsPreferences';
import { ZRApp } from '../../src/base/Service/ZRApp';

/** The settings with a certification centre that sends until it is told to stop, beside another part of the page. */
function Center({ onExit, onSubmittingChange }: CertificationCenterProps) {
  useEffect(() => {
    const done = () => onSubmittingChange(false);
    window.addEventListener('certified', done);
    return () => window.removeEventListener('certified', done);
  }, [onSubmittingChange]);
  return (
    <>
      <button type="button" onClick={() => onSubmittingChange(true)}>
        提交
      </button>
      <button type="button" onClick={onExit}>
        返回群聊
      </button>
    </>
  );
}
ZRApp.dataSource.commonDataSource = { getImageURL: (path: string) => path } as never;

function Page() {
  const [open, setOpen] = useState(true);
  const nothing = () => {};
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        打开设置
      </button>
      <button type="button" onClick={() => saveMomentsPreferences({ notificationsEnabled: false })}>
        关闭朋友圈通知
      </button>
      {open && (
        <AppSettingsDialog
          onClose={() => setOpen(false)}
          onOpenProfile={nothing}
          onCheckVersion={nothing}
          GuildCertificationCenter={Center}
        />
      )}
    </>
  );
}

createRoot(document.getElementById('root')!).render(
  <KitProvider>
    <Page />
  </KitProvider>,
);
