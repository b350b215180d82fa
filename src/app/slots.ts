import type { ComponentType } from 'react';

export interface MeInfoProps {
  onClose: () => void;
  onAvatarEditorOpenChange: (open: boolean) => void;
}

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
} = {};
