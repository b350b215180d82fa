/*
 * Draws the settings as a modal layer: a navigation picks the current section id, and the content
 * is looked up by it. The content also has that id as its key, so a change of section mounts it
 * anew and drops the old state. Changing sections and closing both pass through one leave
 * function. A certification being sent or the open chat password dialog blocks the close button,
 * the mask and Escape. Whether a chat password exists is kept here because the account section and
 * the password dialog both read it.
 */
import { type ComponentType, type ReactNode, useId, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { ChatPwdDialog } from '../../base/Components/ChatPwd/ChatPwdDialog';
import { Guard } from '../../base/Components/Look/Guard';
import { Icon } from '../../base/Components/Look/Icon';
import { IconButton } from '../../base/Components/Look/IconButton';
import { lateView } from '../../base/Components/Look/lateView';
import { leaving } from '../../base/Service/unsent';
import { ZRApp } from '../../base/Service/ZRApp';
import { AboutSettingsSection } from './AboutSettingsSection';
import { AccountSettingsSection } from './AccountSettingsSection';
import { NotificationSettingsSection } from './NotificationSettingsSection';
import { type SettingsSectionID, settingsNavigation } from './settingsNavigation';
import { useModalKeys } from './useModalKeys';
import { WebSettingsSection } from './WebSettingsSection';
import '../navEntry.css';
import './settings.css';

/** Its lists of choices are a big part of the kit that nothing else needs at the start. */
const GeneralSettingsSection = lateView(() =>
  import('./GeneralSettingsSection').then((file) => file.GeneralSettingsSection),
);
const LateCertificationCenter = lateView(() =>
  import('../../hall/guild/certification/GuildCertificationCenter').then(
    (file) => file.GuildCertificationCenter,
  ),
);

export interface AppSettingsDialogProps {
  hasNewVersion?: boolean;
  onClose: () => void;
  onOpenProfile: () => void;
  onCheckVersion: () => void;
  /** A test hands in a stand-in. */
  GuildCertificationCenter?: ComponentType<CertificationCenterProps>;
}

/**
 * A centre that reports true must report false again, also after a failure: until then the close
 * button and the other sections stay disabled.
 */
export interface CertificationCenterProps {
  variant: 'settings';
  /** The user leaves the centre. */
  onExit: () => void;
  /** Called with true while a certification is being sent, with false afterwards. */
  onSubmittingChange: (submitting: boolean) => void;
}

/** The settings over the main page. What is chosen here takes effect at once. */
export function AppSettingsDialog(props: AppSettingsDialogProps) {
  const { hasNewVersion, onClose, onOpenProfile, onCheckVersion } = props;
  const { GuildCertificationCenter = LateCertificationCenter } = props;
  const [current, setCurrent] = useState<SettingsSectionID>('web');
  /** A certification is on its way: leaving now would hide what came of it. */
  const [submitting, setSubmitting] = useState(false);
  const [chatPwdOpen, setChatPwdOpen] = useState(false);
  // Read once, when the dialog mounts. The double negation keeps only whether there is a password,
  // not its text; an empty or missing one gives false.
  const [chatPwdSet, setChatPwdSet] = useState(!!ZRApp.loginInfo.chatPwd);
  const dialog = useRef<HTMLDivElement>(null);
  const closeButton = useRef<HTMLButtonElement>(null);
  const titleID = useId();

  // useState calls leaving on the first render and keeps the function that it returns. That
  // function takes the next step as its argument, so the step must be passed uncalled.
  const [leave] = useState(leaving);
  const held = submitting || chatPwdOpen;
  const close = () => {
    if (!held) void leave(onClose);
  };
  // The hook gets a new close on each render, so Escape sees the current value of held. Its focus
  // effect depends on the closeButton ref alone and doesn't run again for that.
  const keys = useModalKeys(dialog, closeButton, close);

  // Functions rather than elements, so a render builds just the current section. The Record type
  // makes the compiler ask for an entry for each id in settingsNavigation.
  const sections: Record<SettingsSectionID, () => ReactNode> = {
    web: () => <WebSettingsSection />,
    account: () => (
      <AccountSettingsSection
        chatPwdSet={chatPwdSet}
        onChatPwd={() => setChatPwdOpen(true)}
        onClose={onClose}
        onOpenProfile={onOpenProfile}
      />
    ),
    general: () => <GeneralSettingsSection />,
    // The centre's own exit calls onClose directly, past held and leave. Its reports go straight
    // into submitting.
    guild: () => (
      <GuildCertificationCenter variant="settings" onExit={onClose} onSubmittingChange={setSubmitting} />
    ),
    notification: () => <NotificationSettingsSection onClose={onClose} onOpenProfile={onOpenProfile} />,
    about: () => <AboutSettingsSection hasNewVersion={hasNewVersion} onCheckVersion={onCheckVersion} />,
  };

  // The password dialog is a sibling of the mask, not its child, so a press in it doesn't bubble
  // to the mask's handler, neither in the document nor in React's tree.
  return createPortal(
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes the dialog with Escape */}
      <div
        className="zr-settings-mask"
        onMouseDown={(event) => {
          // Presses inside the dialog bubble up to here too; just one on the bare mask has the
          // mask as its target.
          if (event.target !== event.currentTarget) return;
          // The focus stays where it is, also when the dialog does.
          event.preventDefault();
          // With a list open in the dialog, a press on the mask is meant for that list, so the
          // settings stay.
          if (!dialog.current!.querySelector('[aria-expanded="true"]')) close();
        }}
      >
        <div
          ref={dialog}
          role="dialog"
          aria-modal="true"
          aria-labelledby={titleID}
          tabIndex={-1}
          className="zr-settings"
          {...keys}
        >
          <nav className="zr-settings-nav" aria-labelledby={titleID}>
            <h2 id={titleID}>设置</h2>
            {settingsNavigation.map(({ id, title, icon }) => (
              <button
                key={id}
                type="button"
                className={`zr-nav-entry${id === current ? ' selected' : ''}`}
                aria-current={id === current ? 'page' : undefined}
                disabled={submitting && id !== current}
                onClick={() => id !== current && void leave(() => setCurrent(id))}
              >
                <Icon name={icon} selected={id === current} />
                {title}
              </button>
            ))}
          </nav>
          <div key={current} className="zr-settings-content">
            <Guard>{sections[current]()}</Guard>
          </div>
          <IconButton
            ref={closeButton}
            className="zr-settings-close"
            icon="close"
            iconSize={20}
            label="关闭设置"
            title={submitting ? '认证资料提交中，请稍候' : undefined}
            disabled={held}
            onClick={close}
          />
        </div>
      </div>
      {chatPwdOpen && (
        <ChatPwdDialog
          existing={chatPwdSet}
          onCancel={() => setChatPwdOpen(false)}
          onSaved={() => {
            // The stored login was read only at mount, so the new state is set by hand; the next
            // opening then gets existing as true.
            setChatPwdSet(true);
            setChatPwdOpen(false);
          }}
        />
      )}
    </>,
    document.body,
  );
}
