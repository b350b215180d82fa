/*
 * Shows the user's avatar and name in the sidebar and opens the profile card beside them. Whether
 * the card is open is kept in MainVM, because openMeInfo shows it only after its request has
 * succeeded. Whether the picture editor is open is local state and decides if a stray click or a
 * second press may close the card.
 */
import { useRef, useState, useSyncExternalStore } from 'react';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { Layer } from '../../base/Components/Layer/Layer';
import { MeInfo } from '../../base/Components/MeInfo/MeInfo';
import { ZRApp } from '../../base/Service/ZRApp';
import { im } from '../../im';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { besideSider } from './besideSider';
import type { MainVM } from './MainVM';

/** The login takes its name from the user's own profile, which can change elsewhere. */
function followProfiles(changed: () => void): () => void {
  // The same function is added and removed, so that only this subscriber leaves.
  im.channelManager.addListener(changed);
  return () => im.channelManager.removeListener(changed);
}

interface ProfileButtonProps {
  vm: MainVM;
  /**
   * Called before the profile is requested; MainSider closes the account menu with it.
   */
  onOpen: () => void;
}

/** The user's own face in the sidebar, with the profile card beside it. */
export function ProfileButton({ vm, onOpen }: ProfileButtonProps) {
  const button = useRef<HTMLButtonElement>(null);
  const [editorOpen, setEditorOpen] = useState(false);
  const { uid } = ZRApp.loginInfo;
  // followProfiles stands outside the component, so the subscription isn't renewed at each render.
  // The snapshot is a string: a profile change that leaves the name alone causes no redraw here.
  const name = useSyncExternalStore(followProfiles, () => ZRApp.loginInfo.name);

  const close = () => {
    setEditorOpen(false);
    vm.showMeInfo = false;
  };
  const dismiss = () => {
    // A picture that is being cropped is not lost to a stray click.
    if (!editorOpen) close();
  };
  const press = () => {
    if (vm.showMeInfo) {
      dismiss();
      return;
    }
    onOpen();
    // Not awaited: openMeInfo catches a failed request itself and shows a toast.
    vm.openMeInfo();
  };

  return (
    <>
      <button
        ref={button}
        type="button"
        className="zr-main-sider-profile"
        aria-label={`查看个人资料：${name || uid}`}
        aria-haspopup="dialog"
        aria-expanded={vm.showMeInfo}
        onClick={press}
      >
        <span className="zr-main-sider-profile-avatar">
          <ZRAvatar channel={new Channel(uid, ChannelTypePerson)} />
          {vm.hasNewVersion ? <span className="zr-main-sider-profile-badge" /> : null}
        </span>
        <span className="zr-main-sider-profile-name">{name || uid}</span>
      </button>
      {vm.showMeInfo ? (
        <Layer
          anchor={button}
          place={besideSider}
          role="dialog"
          label="个人资料"
          className="zr-main-sider-profile-popup"
          holdTab={!editorOpen}
          onDismiss={dismiss}
        >
          <MeInfo onClose={close} onAvatarEditorOpenChange={setEditorOpen} />
        </Layer>
      ) : null}
    </>
  );
}
