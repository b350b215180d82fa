/*
 * Draws a bundle of forwarded messages as a card with a title and its first four entries, and
 * opens the whole bundle in a dialog when the card is pressed. On mounting, the cell asks the
 * channel manager for the info it lacks about the senders on the card, and redraws when info about
 * a bundled sender arrives. The open flag in the state is the one link between the card and the
 * dialog.
 */
import { Modal } from 'antd';
import { im } from '../../../im';
import { Channel, type ChannelInfo } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import { unseenTitle } from '../../Components/Look/unseenTitle';
import { WhenOpened } from '../../Components/Look/WhenOpened';
import type { MergeforwardContent } from '../Contents/MergeforwardContent';
import { MergeforwardMessageList } from '../MergeforwardMessageList';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { MessageTail } from '../MessageTail';
import { bundledText, bundleTitle, senderTitle } from '../mergeforwardTexts';
import './cardCells.css';

const shownLines = 4;

export class MergeforwardCell extends MessageCell<{ open: boolean }> {
  override state = { open: false };

  override componentDidMount() {
    // The listener goes on before the requests go out, so even an answer that comes at once is not
    // missed.
    im.channelManager.addListener(this.onChannelInfo);
    this.askForSenders();
  }

  override componentWillUnmount() {
    im.channelManager.removeListener(this.onChannelInfo);
  }

  override render() {
    const { message, context } = this.props;
    const bundle = message.content as MergeforwardContent;
    return (
      <MessageBase message={message} context={context} hiddeBubble>
        <div className="zr-mergeforwards">
          <button type="button" className="zr-mergeforwards-content" onClick={this.open}>
            <span className="zr-mergeforwards-content-title">{bundleTitle(bundle)}</span>
            <span className="zr-mergeforwards-content-items">
              {bundle.messages.slice(0, shownLines).map((entry, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a bundle never changes, and its ids may repeat
                <span key={index} className="zr-mergeforwards-content-item">
                  {`${senderTitle(entry.fromUID)}： ${bundledText(entry)}`}
                </span>
              ))}
            </span>
            <span className="zr-mergeforwards-content-line" />
            <span className="zr-mergeforwards-content-tip">
              聊天记录
              <MessageTail message={message} />
            </span>
          </button>
        </div>
        <WhenOpened open={this.state.open}>
          {(isOpen) => (
            <Modal
              title={unseenTitle('聊天记录')}
              className="zr-base-modal"
              open={isOpen}
              footer={null}
              width={520}
              centered
              destroyOnHidden
              onCancel={this.close}
            >
              <MergeforwardMessageList mergeforwardContent={bundle} />
            </Modal>
          )}
        </WhenOpened>
      </MessageBase>
    );
  }

  private senders(): string[] {
    return (this.props.message.content as MergeforwardContent).messages.map((entry) => entry.fromUID);
  }

  private askForSenders(): void {
    // The cut comes before the Set drops repeats: entries from A, A, B, C and D ask for A, B and
    // C, as D has no line on the card.
    for (const uid of new Set(this.senders().slice(0, shownLines))) {
      const person = new Channel(uid, ChannelTypePerson);
      // An empty uid names nobody and is skipped, and info that is already held is not asked for
      // again.
      if (uid && !im.channelManager.getChannelInfo(person)) im.channelManager.needChannelInfo(person);
    }
  }

  /**
   * An arrow field keeps one identity for the life of the cell; removeListener needs the same
   * function that addListener got.
   */
  private readonly onChannelInfo = ({ channel }: ChannelInfo) => {
    // Checks the senders of the whole bundle, not just the four on the card, so news of a later
    // sender redraws the cell too.
    if (channel.channelType === ChannelTypePerson && this.senders().includes(channel.channelID)) {
      this.forceUpdate();
    }
  };

  private readonly open = () => this.setState({ open: true });
  private readonly close = () => this.setState({ open: false });
}
