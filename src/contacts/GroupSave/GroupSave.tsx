/*
 * Lists the saved groups as rows that open their conversation, with a button that pushes the page
 * for a new group. GroupSaveVM reads the groups, and Page draws its state through separate
 * conditions, so rows that are there stay visible next to a failure.
 */
import { Button } from 'antd';
import { Empty, Failed, Skeleton } from '../../base/Components/Look/States';
import { Provider } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { ChannelRow } from '../Contacts/ChannelRow';
import { ContactsSubPage } from '../Contacts/ContactsSubPage';
import { GroupSaveVM } from './GroupSaveVM';
import { NewGroup } from './NewGroup';

/** The groups that the user has saved, and the way to a new one. */
export function GroupSave() {
  return <Provider create={() => new GroupSaveVM()} render={(vm) => <Page vm={vm} />} />;
}

function Page({ vm }: { vm: GroupSaveVM }) {
  // The empty text waits for both of these, because groups is also empty before the first answer
  // and after a first reading that failed.
  const { loading, error } = vm.reading;
  return (
    <ContactsSubPage
      title="保存的群聊"
      action={
        <Button size="small" onClick={() => ZRApp.routeLeft.push(<NewGroup />)}>
          新建群
        </Button>
      }
    >
      {loading && <Skeleton rows={4} height={62} />}
      {error && <Failed message={error} onRetry={() => vm.request()} />}
      {!loading && !error && vm.groups.length === 0 && <Empty text="暂无保存的群聊" />}
      {vm.groups.map(({ channel, title }) => (
        <ChannelRow
          key={channel.channelID}
          channel={channel}
          name={title}
          onClick={() => ZRApp.endpoints.showConversation(channel)}
        />
      ))}
    </ContactsSubPage>
  );
}
