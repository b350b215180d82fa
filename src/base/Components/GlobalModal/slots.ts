import type { ComponentType } from 'react';
import type { Channel } from '../../../im/Channel';
import { UserInfo, type UserInfoProps } from '../UserInfo/UserInfo';

export interface ConversationSelectProps {
  title?: string;
  onFinished: (channels: Channel[]) => void;
}

/** Views that the modal host shows without knowing them. */
export const globalModalViews: {
  UserInfo?: ComponentType<UserInfoProps>;
  ConversationSelect?: ComponentType<ConversationSelectProps>;
} = { UserInfo };
