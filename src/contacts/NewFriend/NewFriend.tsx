/*
 * Lists the friend requests that the user received and lets them be accepted. The view model, made
 * by the provider, holds the list, the running action and the failures; the page and its rows show
 * that state and call back into it. A failed reading and a failed action are shown apart, each
 * with its own way to retry.
 */
import { Button } from 'antd';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { FriendApplyState } from '../../base/Service/FriendApply';
import { Provider } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { ChannelLine } from '../Contacts/ChannelRow';
import { ContactsSubPage } from '../Contacts/ContactsSubPage';
import { FriendAdd } from '../FriendAdd/FriendAdd';
import { type ListedApply, NewFriendVM } from './NewFriendVM';
import './newFriend.css';

/** The requests for friendship that this user got. */
export function NewFriend() {
  return <Provider create={() => new NewFriendVM()} render={(vm) => <Page vm={vm} />} />;
}

function Page({ vm }: { vm: NewFriendVM }) {
  const { friendApplys, actionError, cleanupApply, sureLoading } = vm;
  const { loading, error } = vm.reading;
  // The page for adding friends is pushed onto the left route and pops itself when the user goes
  // back.
  const add = () => ZRApp.routeLeft.push(<FriendAdd onBack={() => ZRApp.routeLeft.pop()} />);
  const isEmpty = friendApplys.length === 0;
  // A failed action gets a retry just when a cleanup is pending; a refused confirmation is
  // repeated with the button in its row. Requests already listed stay visible during a new reading
  // and after its failure, so the loading text is kept for an empty list.
  return (
    <ContactsSubPage
      title="新的朋友"
      action={
        <Button size="small" onClick={add}>
          添加好友
        </Button>
      }
    >
      {actionError && (
        <Failed
          inline
          message={actionError}
          retryText="重试清理"
          disabled={sureLoading}
          onRetry={cleanupApply && (() => vm.retryCleanup())}
        />
      )}
      {error && (
        <Failed
          inline={!isEmpty}
          message={error}
          disabled={loading || sureLoading}
          onRetry={() => vm.reloadFriendApply()}
        />
      )}
      {loading && isEmpty && <Loading text="好友申请加载中…" />}
      {!loading && !error && isEmpty && <Empty text="暂无好友申请" />}
      {friendApplys.map((apply) => (
        <Request key={apply.to_uid} vm={vm} apply={apply} />
      ))}
    </ContactsSubPage>
  );
}

function Request({ vm, apply }: { vm: NewFriendVM; apply: ListedApply }) {
  const { to_uid, to_name, remark, status } = apply;
  const accepted = status === FriendApplyState.accepted;
  // `currentFriendApply` stays set after an action, so the spinner also needs `sureLoading`.
  // Buttons in the other rows are disabled too while an action runs or a cleanup is pending,
  // matching the calls that `friendSure` ignores.
  return (
    <ChannelLine channel={new Channel(to_uid, ChannelTypePerson)}>
      <div className="zr-newfriend-who">
        <div className="zr-newfriend-name" title={to_name}>
          {to_name}
        </div>
        <div className="zr-newfriend-remark" title={remark}>
          {remark}
        </div>
      </div>
      <Button
        size="small"
        color={accepted ? 'default' : 'primary'}
        variant={accepted ? 'text' : 'filled'}
        loading={vm.sureLoading && vm.currentFriendApply?.to_uid === to_uid}
        disabled={accepted || vm.sureLoading || !!vm.cleanupApply}
        onClick={() => vm.friendSure(apply)}
      >
        {accepted ? '已添加' : '确认'}
      </Button>
    </ChannelLine>
  );
}
