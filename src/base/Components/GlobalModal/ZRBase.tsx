/*
 * Keeps five dialogs in the state, each with an open flag, the call that raised it and a counter,
 * and draws them after the main page. Callers get the component as a host through `onContext`;
 * what they ask for goes through `open`, and closing goes through `close`, which lowers the flag
 * and leaves the rest. The counter serves as React key in the user card, the picker and the global
 * modal, so a new opening starts with fresh state. Dismissing the user card and replacing an open
 * global modal pass through functions made by `leaving`, which get the next step as a callback.
 */
import { Modal } from 'antd';
import { Component, type ReactNode } from 'react';
import type { Channel } from '../../../im/Channel';
import type { GlobalModalHost, GlobalModalOptions, UserInfoVariant } from '../../Service/GlobalModalHost';
import { leaving } from '../../Service/unsent';
import { ZRApp } from '../../Service/ZRApp';
import { ConversationSelect } from '../ConversationSelect/ConversationSelect';
import { ConfirmDialog } from '../Look/ConfirmDialog';
import { Guard } from '../Look/Guard';
import { unseenTitle } from '../Look/unseenTitle';
import { UserInfo } from '../UserInfo/UserInfo';
import { joinOrgURL } from './joinOrgURL';
import './globalModal.css';

interface ZRBaseProps {
  /** The main page. */
  children?: ReactNode;
  /**
   * Called after mounting with the component itself. A later change of this prop has no effect,
   * and unmounting does not report anything.
   */
  onContext?: (host: GlobalModalHost) => void;
}

interface UserInfoCall {
  uid: string;
  fromChannel?: Channel;
  vercode?: string;
  variant?: UserInfoVariant;
}

interface ConversationSelectCall {
  /**
   * Runs after the picker has been closed, and not at all when it is dismissed.
   */
  onFinished: (channels: Channel[]) => void;
  title?: string;
}

interface AlertCall {
  content: ReactNode;
  title?: string;
  /**
   * Runs after the alert has been closed; without it the confirm button merely closes.
   */
  onOk?: () => void;
}

interface Opening<Call> {
  /**
   * False before the first opening as well as after closing; `call` is missing in the first case
   * only.
   */
  open: boolean;
  /** What the dialog shows. It stays while the dialog fades out. */
  call?: Call;
  /** Key of the content, so that another opening never takes over its state. */
  count: number;
}

/**
 * The keys double as the names that `open` and `close` take, so another dialog needs an entry here
 * and in the initial state.
 */
interface ZRBaseState {
  userInfo: Opening<UserInfoCall>;
  conversationSelect: Opening<ConversationSelectCall>;
  alert: Opening<AlertCall>;
  globalModal: Opening<GlobalModalOptions>;
  joinOrg: Opening<{ orgId: string; uid: string; code: string }>;
}

/**
 * One object is the start of all five entries. That works because `open` and `close` build new
 * objects and don't change this one.
 */
const closed = { open: false, count: 0 };
/** The page stays as it is. Without any mask the kit wouldn't return the focus to where it was. */
const unseenMask = { mask: { background: 'transparent' } };

/** Shows the application-wide dialogs over the main page. */
export class ZRBase extends Component<ZRBaseProps, ZRBaseState> implements GlobalModalHost {
  override state: ZRBaseState = {
    userInfo: closed,
    conversationSelect: closed,
    alert: closed,
    globalModal: closed,
    joinOrg: closed,
  };

  private leaveUserInfo = leaving();
  private leaveModal = leaving();

  override componentDidMount() {
    // React mounts children first, so a component of the main page can't count on the host in its
    // own mount step.
    this.props.onContext?.(this);
  }

  showUserInfo(
    uid: string,
    fromChannel?: Channel,
    vercode?: string,
    options?: { variant?: UserInfoVariant },
  ): void {
    // Made anew for this opening, so that dismissing the card doesn't use the function of the card
    // before. A card that is still open is replaced at once, without being asked.
    this.leaveUserInfo = leaving();
    this.open('userInfo', { uid, fromChannel, vercode, variant: options?.variant });
  }

  /**
   * An arrow function, since it is passed around as a bare callback and must keep `this`.
   */
  readonly hideUserInfo = () => this.close('userInfo');

  /**
   * A second call while the picker is open replaces the first one's `onFinished`, which then
   * doesn't run.
   */
  showConversationSelect(onFinished: (channels: Channel[]) => void, title?: string): void {
    this.open('conversationSelect', { onFinished, title });
  }

  showAlert(options: AlertCall): void {
    this.open('alert', options);
  }

  /** Called again while it is open, it changes what is shown and keeps its state. */
  showGlobalModal(options: GlobalModalOptions): void {
    // With the modal closed this runs at once. With it open, the old content stays until
    // `leaveModal` runs the callback.
    this.leaveGlobalModal(() => {
      this.leaveModal = leaving();
      // The flag is read at the moment of switching. At count 3, an open modal stays at 3 and its
      // body keeps its key; a closed one goes to 4 and the body is mounted anew.
      this.open('globalModal', options, this.state.globalModal.open);
    });
  }

  /**
   * Closes without going through `leaveModal`. A caller that wants the open content to be asked
   * first passes this to `leaveGlobalModal`.
   */
  readonly hideGlobalModal = () => this.close('globalModal');

  /**
   * With nothing open, `go` runs before this returns. Otherwise `leaveModal` decides on it, so
   * callers must put what follows into `go` and not after the call.
   */
  leaveGlobalModal(go: () => void): void {
    if (this.state.globalModal.open) void this.leaveModal(go);
    else go();
  }

  showJoinOrgInfo(orgId: string, uid: string, code: string): void {
    this.open('joinOrg', { orgId, uid, code });
  }

  /**
   * The type parameter ties `call` to the dialog it is meant for. The cast below is needed because
   * TypeScript doesn't keep the exact key of a computed property.
   */
  private open<Dialog extends keyof ZRBaseState>(
    dialog: Dialog,
    call: ZRBaseState[Dialog]['call'],
    keepState = false,
  ): void {
    // The updater form reads the newest state, so two openings in one batch raise the counter from
    // 1 to 3 and not to 2.
    this.setState((state) => {
      const count = state[dialog].count + (keepState ? 0 : 1);
      return { [dialog]: { open: true, call, count } } as unknown as ZRBaseState;
    });
  }

  /**
   * The call and the counter stay, so the content is neither emptied nor mounted anew while the
   * dialog fades out.
   */
  private close(dialog: keyof ZRBaseState): void {
    this.setState((state) => ({ [dialog]: { ...state[dialog], open: false } }) as unknown as ZRBaseState);
  }

  /**
   * The callback comes last, as it may open the picker again: updates apply in order, and a close
   * queued after that would undo the new opening. The call is taken from the state beforehand.
   */
  private readonly finishConversationSelect = (channels: Channel[]) => {
    const { call } = this.state.conversationSelect;
    this.close('conversationSelect');
    call?.onFinished(channels);
  };

  private readonly confirmAlert = () => {
    // Closed first: the action may raise the next alert.
    const { call } = this.state.alert;
    this.close('alert');
    call?.onOk?.();
  };

  override render() {
    return (
      <>
        {this.props.children}
        {this.renderUserInfo()}
        {this.renderConversationSelect()}
        {this.renderAlert()}
        {this.renderGlobalModal()}
        {this.renderJoinOrg()}
      </>
    );
  }

  private renderUserInfo() {
    // `count` is fixed for this rendering and compared with the current one in `closeThis`. If
    // card 4 was replaced by card 5, a late `onClose` from card 4 finds 5 and does nothing.
    const { open, call, count } = this.state.userInfo;
    const ofMember = call?.variant === 'conversation-member';
    // Adds a class to the card when it shows the person who is logged in.
    const isOwn = call?.uid === ZRApp.loginInfo.uid;
    // What ends late in a card that was left closes no other one.
    const closeThis = () => this.state.userInfo.count === count && this.hideUserInfo();
    return (
      <Modal
        title={unseenTitle('个人资料')}
        className={`zr-base-modal-userinfo zr-base-modal${ofMember ? ' zr-base-modal-userinfo-conversation' : ''}${isOwn ? ' is-own' : ''}`}
        open={open}
        width={ofMember ? 336 : 414}
        centered
        closable={false}
        footer={null}
        styles={unseenMask}
        destroyOnHidden
        onCancel={() => void this.leaveUserInfo(this.hideUserInfo)}
      >
        {call?.uid ? (
          <Guard retryText="关闭" onRetry={this.hideUserInfo}>
            <UserInfo key={count} {...call} onClose={closeThis} />
          </Guard>
        ) : null}
      </Modal>
    );
  }

  private renderConversationSelect() {
    // Dismissing goes straight to `close`, past `finishConversationSelect`, so the caller hears
    // nothing. The fallback title is for the dialog alone; the picker gets the caller's title,
    // even if undefined.
    const { open, call, count } = this.state.conversationSelect;
    return (
      <Modal
        title={unseenTitle(call?.title ?? '转发')}
        className="zr-base-modal"
        open={open}
        width={400}
        centered
        footer={null}
        styles={unseenMask}
        destroyOnHidden
        onCancel={() => this.close('conversationSelect')}
      >
        {call ? (
          <Guard>
            <ConversationSelect key={count} title={call.title} onFinished={this.finishConversationSelect} />
          </Guard>
        ) : null}
      </Modal>
    );
  }

  private renderAlert() {
    // Cancelling lowers the flag and leaves `onOk` uncalled; the action hangs on `confirmAlert`
    // alone.
    const { open, call } = this.state.alert;
    return (
      <ConfirmDialog
        open={open}
        title={call?.title}
        onOk={this.confirmAlert}
        onCancel={() => this.close('alert')}
      >
        {call?.content}
      </ConfirmDialog>
    );
  }

  private renderGlobalModal() {
    // The dialog doesn't close by itself: `onCancel` is the caller's and has to call
    // `hideGlobalModal`, and without it a dismissal has no effect. The footer falls back to null
    // because undefined would make antd draw its own buttons.
    const { open, call, count } = this.state.globalModal;
    return (
      <Modal
        title={call?.label && unseenTitle(call.label)}
        className={`zr-global-modal${call?.className ? ` ${call.className}` : ''}`}
        open={open}
        width={call?.width}
        style={call?.height ? { height: call.height } : undefined}
        centered
        closable={call?.closable}
        footer={call?.footer || null}
        destroyOnHidden
        onCancel={call?.onCancel}
      >
        <div key={count} className="zr-global-modal-body">
          <Guard>{call?.body}</Guard>
        </div>
      </Modal>
    );
  }

  private renderJoinOrg() {
    // The frame is drawn only if all three values are non-empty; otherwise the dialog opens with
    // its title and no content. Closing destroys the frame, so the next opening loads the page
    // again.
    const { open, call } = this.state.joinOrg;
    return (
      <Modal
        className="zr-base-modal-join-org"
        title="加入组织"
        open={open}
        width={400}
        centered
        footer={null}
        styles={unseenMask}
        destroyOnHidden
        onCancel={() => this.close('joinOrg')}
      >
        {call?.orgId && call.uid && call.code ? (
          <iframe title="加入组织" src={joinOrgURL(ZRApp.apiClient.config.apiURL, call)} />
        ) : null}
      </Modal>
    );
  }
}
