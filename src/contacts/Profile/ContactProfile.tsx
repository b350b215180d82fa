/*
 * Shows a friend's profile from a ContactProfileVM: a wait or a failure until channelInfo has
 * arrived, then a card with the head, the remark, the registered rows and the buttons that suit
 * the relation. The rows and the head's actions share the view model's routeContext, which
 * rowsOf() fills, so the rows have to be gathered before the actions are drawn.
 */
import { Button } from 'antd';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { Sections } from '../../base/Components/List/Sections';
import { Failed, Loading } from '../../base/Components/Look/States';
import { FriendButtons } from '../../base/Components/UserInfo/FriendButtons';
import { ProfileHead } from '../../base/Components/UserInfo/ProfileHead';
import { UserActions } from '../../base/Components/UserInfo/UserActions';
import { UserRelation } from '../../base/Service/Const';
import { Provider } from '../../base/Service/Provider';
import { Section } from '../../base/Service/Section';
import { ZRApp } from '../../base/Service/ZRApp';
import { ContactProfileVM } from './ContactProfileVM';
import { RemarkLine } from './RemarkLine';
import './contactProfile.css';

/** The page of one friend, opened from the contacts. */
export function ContactProfile({ uid }: { uid: string }) {
  // The key makes a new Provider, and with it a new view model, for another uid; a remark being
  // typed for one friend can't turn up at the next.
  return (
    <Provider
      key={uid}
      create={() => new ContactProfileVM(uid)}
      render={(vm) => (
        <div className="zr-contactprofile">
          <Profile vm={vm} />
        </div>
      )}
    />
  );
}

/** Somebody who was a friend can be asked again. The request is written on the card: this page has no sub-pages. */
function Actions({ vm }: { vm: ContactProfileVM }) {
  const { uid, vercode } = vm;
  // A friend gets the friend buttons whether or not there is a vercode. For others the vercode is
  // needed, as it is passed on to the card; without it nothing is drawn.
  if (vm.relation() === UserRelation.friend) return <FriendButtons uid={uid} />;
  if (!vercode) return null;
  const openCard = () => ZRApp.shared.baseContext?.showUserInfo(uid, undefined, vercode);
  return (
    <div className="zr-friendbuttons">
      <Button type="primary" onClick={openCard}>
        添加好友
      </Button>
    </div>
  );
}

function Profile({ vm }: { vm: ContactProfileVM }) {
  // loadError counts only while there is no profile. Once there is one, a failed refresh leaves
  // the card standing.
  if (!vm.channelInfo) {
    if (vm.loadError) return <Failed message={vm.loadError} onRetry={() => vm.loadProfile()} />;
    return (
      <div className="zr-contactprofile-wait">
        <Loading />
      </div>
    );
  }
  // The actions below read what this gives the context.
  const rows = [...vm.rowsOf('userinfo.moments'), ...vm.rowsOf('userinfo.labels')];
  const lines: string[] = [];
  if (vm.showNickname()) lines.push(`昵称：${vm.nickname}`);
  if (vm.shouldShowShort()) lines.push(`苍屿号：${vm.shortNo}`);
  // Rows of both sections are joined into one Section: one row for moments and two for labels make
  // a block of three. With no rows, no block is drawn.
  return (
    <div className="zr-contactprofile-card">
      <ProfileHead
        picture={<ZRAvatar channel={vm.channel} />}
        name={vm.displayName()}
        sex={vm.channelInfo.orgData.sex}
        lines={lines}
      >
        <UserActions context={vm.routeContext} />
      </ProfileHead>
      <RemarkLine vm={vm} />
      {rows.length ? <Sections sections={[new Section({ rows })]} /> : null}
      <Actions vm={vm} />
    </div>
  );
}
