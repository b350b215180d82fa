import { Failed, Loading } from '../../base/Components/Look/States';
import { FriendButtons } from '../../base/Components/UserInfo/FriendButtons';
import { Provider } from '../../base/Service/Provider';
import { ContactProfileVM } from './ContactProfileVM';

/** The page of one friend, opened from the contacts. */
export function ContactProfile({ uid }: { uid: string }) {
  return <Provider key={uid} create={() => new ContactProfileVM(uid)} render={(vm) => <Page vm={vm} />} />;
}

function Page({ vm }: { vm: ContactProfileVM }) {
  if (vm.loadError) return <Failed message={vm.loadError} onRetry={() => vm.loadProfile()} />;
  if (!vm.channelInfo) return <Loading />;
  return (
    <div className="zr-contactprofile">
      <h2>{vm.displayName()}</h2>
      <FriendButtons uid={vm.uid} />
    </div>
  );
}
