import type { ReactNode } from 'react';
import type { Channel } from '../../im/Channel';

export interface GlobalModalOptions {
  /** What the dialog is, for those who can't see it. */
  label?: string;
  /** Any CSS length, such as "336px" or "80%". */
  width?: string | number;
  height?: string | number;
  body?: ReactNode;
  footer?: ReactNode;
  className?: string;
  closable?: boolean;
  /** The user dismissed the dialog; it stays open unless this hides it. */
  onCancel?: () => void;
}

export type UserInfoVariant = 'default' | 'conversation-member' | 'search-result';

/** The application-wide dialogs, reached as `baseContext` of `ZRApp.shared`. */
export interface GlobalModalHost {
  showUserInfo(
    uid: string,
    fromChannel?: Channel,
    vercode?: string,
    options?: { variant?: UserInfoVariant },
  ): void;
  hideUserInfo(): void;
  /** `onFinished` runs after the picker has closed, and never when it was dismissed. */
  showConversationSelect(onFinished: (channels: Channel[]) => void, title?: string): void;
  showAlert(options: { content: ReactNode; title?: string; onOk?: () => void }): void;
  showGlobalModal(options: GlobalModalOptions): void;
  hideGlobalModal(): void;
  /** Goes on from the global modal, if it is open: asks first when something written there would be lost. */
  leaveGlobalModal(go: () => void): void;
  showJoinOrgInfo(orgId: string, uid: string, code: string): void;
}
