import type { ComponentType } from 'react';
import type { Channel } from '../../../im/Channel';
import type { UserInfoVariant } from '../../Service/GlobalModalHost';

export interface UserInfoProps {
  uid: string;
  fromChannel?: Channel;
  vercode?: string;
  variant?: UserInfoVariant;
  onClose: () => void;
}

export interface ConversationSelectProps {
  title?: string;
  onFinished: (channels: Channel[]) => void;
}

/** Views that the modal host shows without knowing them; start-up fills them in. */
export const globalModalViews: {
  UserInfo?: ComponentType<UserInfoProps>;
  ConversationSelect?: ComponentType<ConversationSelectProps>;
} = {};
