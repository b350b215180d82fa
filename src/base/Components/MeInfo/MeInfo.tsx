/*
 * Renders the card of the logged-in user: picture, name, sex, short number, extra rows and a
 * button to a chat with oneself. `Provider` gets the view model's factory and hands the model to
 * the inner card, which keeps no state and reads the profile from it on each render. Closing is
 * left to the caller's `onClose`.
 */
import { Button } from 'antd';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { Provider } from '../../Service/Provider';
import { leaveForChat } from '../../Service/unsent';
import { ZRApp } from '../../Service/ZRApp';
import { IconButton } from '../Look/IconButton';
import { ProfileHead } from '../UserInfo/ProfileHead';
import { AvatarChange } from './AvatarChange';
import { MeInfoVM } from './MeInfoVM';
import './meInfo.css';

export interface MeInfoProps {
  onClose: () => void;
  /** A dialog for a new picture has opened or closed: the card must stay as long. */
  onAvatarEditorOpenChange: (open: boolean) => void;
}

/** The card of the user who is logged in. */
export function MeInfo(props: MeInfoProps) {
  return <Provider create={() => new MeInfoVM()} render={(vm) => <Card vm={vm} {...props} />} />;
}

function Card({ vm, onClose, onAvatarEditorOpenChange }: MeInfoProps & { vm: MeInfoVM }) {
  const { uid, name, shortNo, sex } = vm;
  // The rows are supplied by the endpoints and receive `close`, so that a row can shut the card.
  // With no rows their wrapper is left out too.
  const rows = ZRApp.endpoints.meInfoRows({ uid, name, close: onClose });
  const chat = () => {
    const channel = new Channel(uid, ChannelTypePerson);
    // `leaveForChat` decides when the callback runs. Until then the card stays open, and it closes
    // before the conversation is shown.
    leaveForChat(channel, () => {
      onClose();
      ZRApp.endpoints.showConversation(channel);
    });
  };
  return (
    <div className="zr-meinfo">
      <IconButton
        className="zr-meinfo-close"
        small
        icon="close"
        iconSize={18}
        label="关闭个人信息"
        onClick={onClose}
      />
      <ProfileHead
        picture={<AvatarChange vm={vm} onOpenChange={onAvatarEditorOpenChange} />}
        name={name || uid}
        sex={sex}
        lines={[`苍屿号：${shortNo || '未设置'}`]}
      />
      {rows.length ? <div className="zr-meinfo-rows">{rows}</div> : null}
      <Button type="primary" block onClick={chat}>
        发消息
      </Button>
    </div>
  );
}
