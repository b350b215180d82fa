/*
 * Frames the content of a message row and keeps the frame up to date. After mounting, the row
 * listens for changes of the sender's avatar and binds to the appearance of its bubble; later
 * drawings bind again only when the appearance's signature has changed. Answers arrive in
 * `onAppearance`, which updates the state and, once a provider exists, starts watching whether the
 * row is visible. That visibility is passed back to the subscription. Clicks and menus go to the
 * list's `context` prop, which is not React's `this.context`.
 */
import {
  Component,
  type ContextType,
  type CSSProperties,
  createRef,
  type MouseEvent,
  type ReactNode,
} from 'react';
import { im } from '../../im';
import { Channel, type ChannelInfo } from '../../im/Channel';
import { MessageStatus } from '../../im/Message';
import { refusalText } from '../../im/refusals';
import { ChannelTypeGroup, ChannelTypePerson, Reason } from '../../im/wire';
import { subscribeAvatar } from '../Components/Avatar/avatarSignals';
import { Checkbox } from '../Components/Form/Checkbox';
import { MessageContentTypeConst, MessageReasonCode } from '../Service/Const';
import {
  type DecorationAppearance,
  hasDecorationAppearanceProvider,
  knownMessageAppearance,
  type StopAppearance,
  subscribeMessageAppearance,
} from '../Service/DecorationAppearance';
import { ViewportWatch } from '../Service/MessageAppearanceViewport';
import type { MessageCellProps } from '../Service/MessageManager';
import { BubblePosition } from '../Service/Model';
import { ZRApp } from '../Service/ZRApp';
import { appearanceProof, appearanceSignature } from './appearanceProof';
import { DecorationAppearanceLayer } from './DecorationAppearanceLayer';
import { ResendMark } from './ResendMark';
import { isContinuing, runSpacing, type Spacing } from './runSpacing';
import { senderName } from './senderName';
import './messageBase.css';

export interface MessageBaseProps extends MessageCellProps {
  /** The content brings its own ground: media, cards, stickers. */
  hiddeBubble?: boolean;
  /**
   * Where an appearance brings a layout, the layout's bubble style overrides the same properties
   * here.
   */
  bubbleStyle?: CSSProperties;
  children?: ReactNode;
}

interface MessageBaseState {
  /**
   * Null draws the plain bubble.
   */
  appearance: DecorationAppearance | null;
}

/**
 * Each name starts with a space because it is appended directly to the class names before it.
 */
const positionClass = {
  [BubblePosition.unknown]: '',
  [BubblePosition.first]: ' first',
  [BubblePosition.middle]: ' middle',
  [BubblePosition.last]: ' last',
  [BubblePosition.single]: ' single',
};

/**
 * Serves as a mark and isn't shown itself: `getMessageErrorReason` replaces it with a text that
 * suits the kind of channel.
 */
const SILENCED = '你已被禁言或全员禁言';
/**
 * A code that isn't listed gives undefined, and the line under the failed row stays empty.
 */
const reasonText: Record<number, string> = {
  [MessageReasonCode.reasonSubscriberNotExist]: '您已被踢出群聊。',
  [MessageReasonCode.reasonNotAllowSend]: SILENCED,
  [MessageReasonCode.reasonNotInWhitelist]: SILENCED,
  [MessageReasonCode.reasonInBlacklist]: SILENCED,
  [MessageReasonCode.reasonSystemError]: '系统错误',
};

/**
 * Stands in where a function is required but nothing is to be done: before a subscription exists,
 * for the checkbox, and for a failed resend.
 */
const nothing = () => {};

/** What most rows have in common: avatar, sender, bubble, selection and the marks of a failed send. */
export class MessageBase extends Component<MessageBaseProps, MessageBaseState> {
  /**
   * The context value is a function that observes an element and returns the function that ends
   * the observation.
   */
  static override contextType = ViewportWatch;
  /**
   * `declare` gives only the type. A real field could be initialised to undefined over the context
   * that React provides.
   */
  declare context: ContextType<typeof ViewportWatch>;
  /**
   * An appearance that is already known is there in the first drawing, so the bubble needn't
   * change right after mounting. `props` can be read here because field initialisers run after the
   * base constructor. This field must stay above the next one, which reads it.
   */
  override state: MessageBaseState = { appearance: this.knownAppearance() };
  /** The latest that was heard. The state follows with the next drawing. */
  private appearance = this.state.appearance;
  /**
   * The row's outer element, which is what the viewport watch observes.
   */
  private readonly root = createRef<HTMLDivElement>();
  /**
   * Starts as a function that does nothing, since a row without a sender never subscribes but is
   * unmounted the same way.
   */
  private stopSender = nothing;
  private stopViewport?: () => void;
  private stopAppearance?: StopAppearance;
  /**
   * Kept outside the state, as it changes nothing in the drawing. It outlives a single
   * subscription, so that a new one starts with the right visibility.
   */
  private appearanceVisible = false;
  /**
   * The signature at the time of the last binding, to be compared after each update.
   */
  private appearanceSignature = '';

  override componentDidMount() {
    const { fromUID } = this.props.message;
    if (fromUID) {
      const sender = new Channel(fromUID, ChannelTypePerson);
      // The avatar's address is worked out while drawing and is in neither props nor state, so a
      // change has to force a new drawing.
      this.stopSender = subscribeAvatar(sender, () => this.forceUpdate());
    }
    this.askForSender();
    this.bindAppearance();
  }

  override componentDidUpdate() {
    this.askForSender();
    // The comparison keeps this from going round forever: binding may set the state, which leads
    // back here. The wrap is changed in place, so comparing the previous props with the new ones
    // would not show what has changed; the stored signature does.
    if (this.getAppearanceSignature() !== this.appearanceSignature) this.bindAppearance();
  }

  override componentWillUnmount() {
    this.stopSender();
    this.stopAppearance?.();
    this.stopViewport?.();
  }

  /**
   * In a run of first, middle and last only the first row has the avatar. The user's own messages
   * have one as well.
   */
  needAvatar(): boolean {
    return this.startsRun() && !!this.props.message.fromUID;
  }

  /**
   * Rows with a type of 0 or less, such as the typing row with -2, get no name.
   */
  needSenderName(): boolean {
    const { channel, contentType } = this.props.message;
    return channel.channelType === ChannelTypeGroup && contentType > 0 && this.startsRun();
  }

  senderName(senderInfo?: ChannelInfo): string {
    // Calls the imported function of the same name, not this method. The other methods go through
    // `this.senderName`, so a subclass can change the name in all places at once.
    return senderName(this.props.message, senderInfo);
  }

  renderSenderName(senderInfo?: ChannelInfo): ReactNode {
    if (!this.needSenderName()) return null;
    const { fromUID, channel, send } = this.props.message;
    const name = this.senderName(senderInfo);
    const accessories = ZRApp.endpoints.messageSenderAccessories({ uid: fromUID, channel, send });
    // Accessories alone are enough to draw the box, then with an empty name.
    if (!name && accessories.length === 0) return null;
    return (
      <div className="messageNameBox">
        <span className="senderName">{name}</span>
        {accessories.length > 0 && <span className="senderAccessory">{accessories}</span>}
      </div>
    );
  }

  /**
   * A sent file that stands alone, without an appearance, gives 'zr-message-base-bubble-box
   * fileBox send single'. The appearance is taken from the state, so the classes match the layer
   * drawn in the same pass.
   */
  getBubbleBoxClassName(): string {
    const { message, hiddeBubble } = this.props;
    const { appearance } = this.state;
    let names = 'zr-message-base-bubble-box';
    if (hiddeBubble) names += ' hide';
    if (message.contentType === MessageContentTypeConst.file) names += ' fileBox';
    names += message.send ? ' send' : ' recv';
    names += positionClass[message.bubblePosition];
    if (appearance) names += ' zr-message-base-has-appearance';
    if (appearance?.layout) names += ' zr-bubble-configured';
    return names;
  }

  isContinue(): boolean {
    return isContinuing(this.props.message);
  }

  /**
   * Gives the four margins in pixels. `render` uses the bottom one for the checkbox too, so that
   * both end at the same height.
   */
  getMessageStyle(): Spacing {
    return runSpacing(this.props.message);
  }

  /** Nothing when the user can't do anything about the reason. */
  getMessageErrorReason(): string | undefined {
    const { reasonCode, channel } = this.props.message;
    const text = reasonText[reasonCode];
    // The table has only one text for several codes of being silenced; the channel type decides
    // the final wording.
    return text === SILENCED ? refusalText(Reason.notAllowSend, channel.channelType) : text;
  }

  getAppearanceSignature(): string {
    return appearanceSignature(this.props.message, this.props.hiddeBubble);
  }

  /**
   * Only looks up what is already there and subscribes to nothing, so it may run while the
   * component is being constructed.
   */
  private knownAppearance(): DecorationAppearance | null {
    const proof = appearanceProof(this.props.message, this.props.hiddeBubble);
    return proof ? knownMessageAppearance(proof) : null;
  }

  /**
   * Replaces the current subscription by one for the message as it is now. Without a proof there
   * is nothing to subscribe to, and an appearance from before is cleared.
   */
  bindAppearance(): void {
    this.stopAppearance?.();
    // Cleared at once, because an answer or a visibility change may arrive while the new
    // subscription is being made. It must not reach the one that has just been stopped.
    this.stopAppearance = undefined;
    // Stored before subscribing. An answer that comes at once may cause an update, which then
    // finds the signature unchanged and doesn't bind again.
    this.appearanceSignature = this.getAppearanceSignature();
    const proof = appearanceProof(this.props.message, this.props.hiddeBubble);
    if (proof) {
      this.stopAppearance = subscribeMessageAppearance(proof, this.onAppearance, this.appearanceVisible);
      // The first answer may have started the observation, and that may have answered at once.
      this.stopAppearance.setActive(this.appearanceVisible);
    } else {
      this.onAppearance(null);
    }
  }

  /**
   * While selecting, a click anywhere on the row changes the choice. The checkbox therefore gets a
   * handler that does nothing, and the click rises from it to the row.
   */
  override render() {
    const { message, context, bubbleStyle, children } = this.props;
    const { appearance } = this.state;
    const { send } = message;
    const failed = message.status === MessageStatus.Fail;
    // Somebody who is writing has no message yet.
    const selecting = context.editOn() && message.contentType > 0;
    const { top, right, bottom, left } = this.getMessageStyle();
    // Worked out on each drawing, since it depends on the side of the message. An appearance may
    // come without a layout; then `bubbleStyle` is used unchanged.
    const layout = appearance?.layout?.(send);
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: while selecting, the check mark is what the keyboard reaches
      // biome-ignore lint/a11y/useKeyWithClickEvents: see above
      <div
        ref={this.root}
        className={selecting ? 'zr-message-base zr-message-base-check-open' : 'zr-message-base'}
        onClick={selecting ? this.toggle : undefined}
      >
        {selecting && (
          <div className="zr-message-base-checkBox" style={{ marginBottom: bottom }}>
            <Checkbox checked={message.checked} label={this.choiceLabel()} onCheck={nothing} />
          </div>
        )}
        <div
          className={`zr-message-base-${send ? 'send' : 'recv'}${failed ? ' is-failed' : ''}`}
          style={{ margin: `${top}px ${right}px ${bottom}px ${left}px` }}
        >
          {this.renderSenderName(message.from)}
          <div className="zr-message-base-box">
            {this.needAvatar() && (
              // biome-ignore lint/a11y/useKeyWithClickEvents: its menu is that of the pointer
              // biome-ignore lint/a11y/noStaticElementInteractions: see above
              <img
                className="senderAvatar"
                src={ZRApp.shared.avatarUser(message.fromUID)}
                alt=""
                onClick={this.tapAvatar}
              />
            )}
            <div className={this.getBubbleBoxClassName()} style={layout?.wrapper}>
              {/* biome-ignore lint/a11y/noStaticElementInteractions: its menu is that of the pointer */}
              <div
                className="zr-message-base-bubble"
                style={layout ? { ...bubbleStyle, ...layout.bubble } : bubbleStyle}
                onContextMenu={this.showMenu}
              >
                {appearance && <DecorationAppearanceLayer appearance={appearance} mirrored={send} />}
                <div className="zr-message-base-content" data-sender={this.unseenSender()}>
                  {children}
                </div>
              </div>
              {send && failed && <ResendMark onResend={this.resend} />}
            </div>
          </div>
          {failed && <div className="zr-message-error-reason">{this.getMessageErrorReason()}</div>}
        </div>
      </div>
    );
  }

  /** Those who can't see the row hear who wrote it, unless a name stands above it. */
  private unseenSender(): string | undefined {
    const { message } = this.props;
    // A visible name already tells who wrote it, and rows without a real message have no writer to
    // tell. Otherwise the user's own row gives '我：'.
    if (this.needSenderName() || message.contentType <= 0) return undefined;
    return `${message.send ? '我' : this.senderName(message.from)}：`;
  }

  private choiceLabel(): string {
    const { message } = this.props;
    // A voice message from 张三 is read out as '选择张三：[语音]'.
    return `选择${this.senderName(message.from)}：${message.message.shownContent.conversationDigest}`;
  }

  /**
   * A single row is a run of its own, so it counts as a start. Both the avatar and the name depend
   * on this.
   */
  private startsRun(): boolean {
    const position = this.props.message.bubblePosition;
    return position === BubblePosition.first || position === BubblePosition.single;
  }

  /**
   * Called after mounting and after each update. As soon as the wrap has its `from`, nothing more
   * is asked.
   */
  private askForSender(): void {
    const { message } = this.props;
    if (message.fromUID && !message.from) {
      im.channelManager.needChannelInfo(new Channel(message.fromUID, ChannelTypePerson));
    }
  }

  private readonly onAppearance = (appearance: DecorationAppearance | null) => {
    // Compared with the latest answer and not with the state, which may lag behind. If the state
    // is null and A and then null arrive before the next drawing, a comparison with the state
    // would skip the second null and leave A on the bubble.
    if (appearance !== this.appearance) this.setState({ appearance });
    this.appearance = appearance;
    // Every new provider is announced here. Before there is one, nothing needs to know what is visible.
    if (this.stopViewport || !this.root.current || !hasDecorationAppearanceProvider()) return;
    // Started once per row and kept when the appearance is bound again. The callback reads
    // `stopAppearance` afresh each time, so it reaches the current subscription.
    this.stopViewport = this.context(this.root.current, (visible) => {
      this.appearanceVisible = visible;
      this.stopAppearance?.setActive(visible);
    });
  };

  private readonly toggle = () => {
    const { message, context } = this.props;
    // The list gets the message itself, not the wrap, and the opposite of the present mark. The
    // row changes when the list draws it again.
    context.checkeMessage(message.message, !message.checked);
  };

  private readonly tapAvatar = (event: MouseEvent) => {
    this.props.context.onTapAvatar(this.props.message.fromUID, event);
  };

  private readonly showMenu = (event: MouseEvent) => {
    // Dialogs that a cell opens lie in the bubble only for React. There the browser's own menu is of use.
    if (!event.currentTarget.contains(event.target as Node)) return;
    // Reached only for targets inside the bubble's own element, which `contains` checks in the
    // real document tree and not in React's.
    this.props.context.showContextMenus(this.props.message.message, event);
  };

  private readonly resend = () => {
    const { message, context } = this.props;
    // The mark that was pressed goes with its row.
    context.messageInputContext().focus();
    // The new row tells by itself when it isn't taken either.
    context.resendMessage(message.message).catch(nothing);
  };
}
