/*
 * Fixes the order, titles and icons of the settings' navigation. The ids stay literal types, from
 * which SettingsSectionID is derived, so a new entry widens it too.
 */
import type { IconName } from '../../base/Components/Look/Icon';

export const settingsNavigation = [
  { id: 'web', title: '网页端', icon: 'globe' },
  { id: 'account', title: '账号与存储', icon: 'user' },
  { id: 'general', title: '通用', icon: 'settings' },
  { id: 'guild', title: '公会认证', icon: 'shield' },
  { id: 'notification', title: '通知', icon: 'bell' },
  { id: 'about', title: '关于Corvale', icon: 'info' },
] as const satisfies { id: string; title: string; icon: IconName }[];

export type SettingsSectionID = (typeof settingsNavigation)[number]['id'];
