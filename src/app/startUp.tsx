/*
 * Brings the application up: it sets up the API client and the login, registers and starts the
 * modules, applies the appearance and draws the root inside a guard against errors. The order
 * matters: the login is loaded before any module is made, all modules are registered before the
 * common start, and drawing comes last.
 */
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { version } from '../../package.json';
import { followHeldEnter } from '../base/Components/Layer/heldEnter';
import { followLostFocus } from '../base/Components/Layer/lostFocus';
import { followTitles } from '../base/Components/Layer/tooltips';
import {
  applyAppearanceMode,
  applyFontScale,
  followSystemAppearance,
  readAppearanceMode,
  readFontScaleStep,
} from '../base/Components/Look/appearance';
import { Guard } from '../base/Components/Look/Guard';
import { KitProvider } from '../base/Components/Look/KitProvider';
import { tellOfUpdates } from '../base/Components/Look/pageUpdates';
import { toast } from '../base/Components/Look/toast';
import type { FeatureModule } from '../base/Service/Module';
import { poweredByShell } from '../base/Service/shellBridge';
import { ZRApp } from '../base/Service/ZRApp';
import { logFailure } from '../base/Utils/Failure';
import { pageSettings } from '../base/Utils/pageSettings';
import { StorageService } from '../base/Utils/StorageService';
import { renewOldPages } from './renewOldPages';

function warnOfRefusal(): void {
  toast.warning('浏览器无法保存数据，部分设置在关闭页面后会丢失', 6);
  // The first refusal replaces the handler with an empty one, so a row of refused writes warns
  // only once per page load.
  StorageService.shared.onRefusal = () => {};
}

/** Starts the application with these modules, each before the next one is made, and draws the root. */
export function startUp(modules: (new () => FeatureModule)[], root: () => ReactNode): void {
  // Set first, so that a refusal during the start is told too.
  StorageService.shared.onRefusal = warnOfRefusal;
  // The configured address counts only inside a shell; a browser, or a shell with an empty
  // setting, uses the path on the page's own server.
  ZRApp.apiClient.config.apiURL = (poweredByShell() && pageSettings.serviceURL) || '/api/v1/';
  // A callback instead of a value, so a token that changes later is picked up.
  ZRApp.apiClient.config.tokenCallback = () => ZRApp.loginInfo.token;
  ZRApp.config.appVersion = version;
  ZRApp.loginInfo.load();
  for (const Module of modules) ZRApp.shared.registerModule(new Module());

  ZRApp.shared.startup();
  // This notes at once whether somebody is logged in, so it has to come after the login is loaded.
  renewOldPages();
  // Size and colours are set before the first drawing, which would otherwise appear in the default
  // look and then change.
  applyFontScale(readFontScaleStep());
  applyAppearanceMode(readAppearanceMode());
  followSystemAppearance();
  followTitles();
  tellOfUpdates();
  followLostFocus();
  followHeldEnter();
  createRoot(document.getElementById('root')!, {
    // The names of the views tell where; their data, which the error may hold, stays out of the log.
    onCaughtError: (error, { componentStack }) => logFailure(`页面显示出错${componentStack}`, error),
  }).render(
    <KitProvider>
      <Guard retryText="重新加载" onRetry={() => window.location.reload()}>
        {root()}
      </Guard>
    </KitProvider>,
  );
}
