/*
 * Gives the kit its Chinese texts, its theme and a few fixed settings; importing it also loads the
 * page's style sheets. The theme mode lives in a store outside React, so a change there redraws
 * each mounted provider with what `kitTheme` makes of the mode.
 */
import './tokens.css';
import './page.css';
import './kit.css';
import { ConfigProvider } from 'antd';
import zhCN from 'antd/locale/zh_CN';
import dayjs from 'dayjs';
import 'dayjs/locale/zh-cn';
import { type ReactNode, useSyncExternalStore } from 'react';
import { Icon } from './Icon';
import { kitTheme } from './kitTheme';
import { getThemeMode, subscribeThemeMode } from './themeMode';

// The locale import only registers the language; this call selects it for every user of dayjs on
// the page.
dayjs.locale('zh-cn');

/**
 * By default the kit puts a blank between the two characters of a short Chinese button.
 */
const button = { autoInsertSpace: false };
const tabs = { indicator: { size: 18 } };
const modal = { closeIcon: <Icon name="close" size={18} /> };
const select = { suffixIcon: <Icon name="down" size={14} /> };
const wave = { disabled: true };

/** Language and theme of the kit. Wraps every React root of the page; a change of theme keeps its children. */
export function KitProvider({ children }: { children: ReactNode }) {
  const mode = useSyncExternalStore(subscribeThemeMode, getThemeMode);
  return (
    <ConfigProvider
      locale={zhCN}
      theme={kitTheme(mode)}
      button={button}
      tabs={tabs}
      modal={modal}
      select={select}
      wave={wave}
    >
      {children}
    </ConfigProvider>
  );
}
