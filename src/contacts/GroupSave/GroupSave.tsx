import { Button } from 'antd';
import { ContactsSelect } from '../../base/Components/IndexTable/ContactsSelect';
import { Empty, Failed, Skeleton } from '../../base/Components/Look/States';
import { toast } from '../../base/Components/Look/toast';
import type { FinishButtonContext } from '../../base/Components/ViewQueue/ZRViewQueueHeader';
import { failureMessage } from '../../base/Service/Failure';
import { Provider } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { ChannelRow } from '../Contacts/ChannelRow';
import { ContactsPage } from '../Contacts/ContactsPage';
import { GroupSaveVM } from './GroupSaveVM';

/** The groups that the user has saved, and the way to a new one. */
export function GroupSave() {
  return <Provider create={() => new GroupSaveVM()} render={(vm) => <Page vm={vm} />} />;
}

function Page({ vm }: { vm: GroupSaveVM }) {
  return (
    <ContactsPage
      title="保存的群聊"
      action={
        <Button size="small" onClick={pickMembers}>
          新建群
        </Button>
      }
    >
      {vm.loading && <Skeleton rows={4} height={62} />}
      {vm.loadError && <Failed message={vm.loadError} onRetry={() => vm.request()} />}
      {!vm.loading && !vm.loadError && vm.groups.length === 0 && <Empty text="暂无保存的群聊" />}
      {vm.groups.map(({ channel, title }) => (
        <ChannelRow
          key={channel.channelID}
          channel={channel}
          name={title}
          onClick={() => ZRApp.endpoints.showConversation(channel)}
        />
      ))}
    </ContactsPage>
  );
}

function pickMembers(): void {
  let uids: string[] = [];
  let button: FinishButtonContext | undefined;
  let creating = false;
  const create = async () => {
    if (!uids.length || creating) return;
    creating = true;
    button?.loading(true);
    try {
      await ZRApp.dataSource.channelDataSource.createChannel(uids);
      ZRApp.routeLeft.pop();
    } catch (failure) {
      toast.error(failureMessage(failure));
    }
    creating = false;
    button?.loading(false);
  };
  ZRApp.routeLeft.push(
    <ContactsSelect
      showHeader
      showFinishButton
      onSelect={(items) => {
        uids = items.map(({ id }) => id);
      }}
      onFinishButtonContext={(context) => {
        button = context;
      }}
      onFinished={create}
      onBack={() => ZRApp.routeLeft.pop()}
    />,
  );
}
