/*
 * Shows one user's card on a route page of its own, with the data held by a view model. Card
 * chooses between loading, failure and profile; once there is a profile, it lets the view model
 * write the route data and collect the sections, and only then renders the actions that read that
 * data. Foot picks the buttons from the relation and the request code, and leads to the friend
 * request page on the same route context.
 */
import { Button } from 'antd';
import type { Channel } from '../../../im/Channel';
import { UserRelation } from '../../Service/Const';
import type { UserInfoVariant } from '../../Service/GlobalModalHost';
import { Provider } from '../../Service/Provider';
import type { RouteContext } from '../../Service/Route';
import { ZRAvatar } from '../Avatar/ZRAvatar';
import { Sections } from '../List/Sections';
import { Failed, Loading } from '../Look/States';
import { toast } from '../Look/toast';
import { RoutePage } from '../RoutePage/RoutePage';
import { FriendButtons } from './FriendButtons';
import { friendApplyPush } from './friendApplyPush';
import { ProfileHead } from './ProfileHead';
import { UserActions } from './UserActions';
import { UserInfoVM } from './UserInfoVM';
import { variantSections } from './variantSections';
import './userInfo.css';

export interface UserInfoProps {
  uid: string;
  /** The chat that the card was opened from. */
  fromChannel?: Channel;
  /** What a friend request must carry, when the caller has it. */
  vercode?: string;
  variant?: UserInfoVariant;
  onClose?: () => void;
}

/** The card of one user: who it is, what modules tell of them, and what can be done. */
export function UserInfo({ uid, fromChannel, vercode, variant = 'default', onClose }: UserInfoProps) {
  // The key remounts everything for another uid, so the card starts over with a new view model
  // instead of showing the previous person's profile.
  return (
    <Provider
      key={uid}
      create={() => new UserInfoVM(uid, fromChannel, vercode)}
      render={(vm) => (
        <RoutePage
          onClose={onClose}
          render={(context) => <Card vm={vm} context={context} variant={variant} onClose={onClose} />}
        />
      )}
    />
  );
}

interface CardProps {
  vm: UserInfoVM;
  context: RouteContext;
  variant: UserInfoVariant;
  onClose?: () => void;
}

function Card({ vm, context, variant, onClose }: CardProps) {
  // A failure is shown only while there is no profile; a later failed refresh leaves the card
  // standing. Retrying clears loadError first, which brings back the loading state.
  if (!vm.channelInfo) {
    return vm.loadError ? <Failed message={vm.loadError} onRetry={() => vm.loadProfile()} /> : <Loading />;
  }
  // The actions below read what this gives the context.
  const sections = variantSections(variant, vm.sections(context), vm.remark);
  return (
    <div className={`zr-userinfo is-${variant}`}>
      <div className="zr-userinfo-body">
        <ProfileHead
          picture={<ZRAvatar channel={vm.channel} />}
          name={vm.displayName()}
          sex={variant === 'default' ? undefined : vm.channelInfo.orgData.sex}
          lines={linesOf(vm, variant)}
        >
          {variant === 'search-result' ? null : <UserActions context={context} />}
        </ProfileHead>
        <Sections sections={sections} />
      </div>
      <Foot vm={vm} context={context} variant={variant} onClose={onClose} />
    </div>
  );
}

/**
 * The lines leave out what the heading already says. With the remark 南南 and the group nickname 栖栖
 * the heading is 南南 and both nicknames follow; with neither, the nickname is the heading and gets
 * no line.
 */
function linesOf(vm: UserInfoVM, variant: UserInfoVariant): string[] {
  if (variant !== 'default') return [`苍屿号：${vm.shortNo}`];
  const lines: string[] = [];
  if (vm.showNickname()) lines.push(`昵称： ${vm.nickname}`);
  if (vm.showChannelNickname()) lines.push(`群昵称： ${vm.channelNickname}`);
  if (vm.shouldShowShort()) lines.push(`苍屿号： ${vm.shortNo}`);
  return lines;
}

function Foot({ vm, context, variant, onClose }: CardProps) {
  // Comes first because one's own profile may also carry a friend relation or a code.
  if (vm.isSelf()) return null;
  const { uid, vercode, groupName } = vm;
  if (vm.relation() === UserRelation.friend) {
    return (
      <div className="zr-userinfo-foot">
        <FriendButtons uid={uid} onLeave={onClose} />
      </div>
    );
  }
  if (!vercode) return null;
  // Runs only after the request has succeeded. A search result goes back to its card and says so
  // in a toast; the other variants close the card.
  const sent = () => {
    if (variant === 'search-result') {
      context.popToRoot();
      toast.success('好友申请已发送');
    } else {
      onClose?.();
    }
  };
  const ask = () => friendApplyPush(context, { uid, vercode, groupName }, sent);
  return (
    <div className="zr-userinfo-foot">
      <Button type="primary" block onClick={ask}>
        添加好友
      </Button>
    </div>
  );
}
