import type { ComponentType } from 'react';
import { MeInfo, type MeInfoProps } from '../base/Components/MeInfo/MeInfo';
import { AppSettingsDialog, type AppSettingsDialogProps } from './Settings/AppSettingsDialog';

/** Views of the main page that are built apart from it. */
export const mainPageViews: {
  MeInfo?: ComponentType<MeInfoProps>;
  AppSettingsDialog?: ComponentType<AppSettingsDialogProps>;
} = { MeInfo, AppSettingsDialog };
