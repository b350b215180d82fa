import type { ComponentType } from 'react';
import { MeInfo, type MeInfoProps } from '../base/Components/MeInfo/MeInfo';

export interface AppSettingsDialogProps {
  hasNewVersion?: boolean;
  onClose: () => void;
  onOpenProfile: () => void;
  onCheckVersion: () => void;
}

/** Views of the main page that are built apart from it. */
export const mainPageViews: {
  MeInfo?: ComponentType<MeInfoProps>;
  AppSettingsDialog?: ComponentType<AppSettingsDialogProps>;
} = { MeInfo };
