/*
 * Holds the state behind the thanks of one group: the pending cards, the editor with its chosen
 * members, and the effect now on show. The list is read at intervals, on focus and after a message
 * of thanks; creating and activating go through `write`, which drops a reading under way and holds
 * polls back meanwhile. Chat messages bring up the effect, but only from the account whose
 * identity the client stored with the list. `didMount` starts the timers and listeners, and
 * `didUnMount` ends them and sets `gone`, which slow answers check before they touch the screen.
 */
import { toast } from '../../../base/Components/Look/toast';
import { HALL_QUICK_ACTION_EVENT, type HallQuickAction } from '../../../base/Hall/HallEvents';
import { getChannelNotify, subscribeChannelNotify } from '../../../base/Service/ChannelNotify';
import { LatestRead } from '../../../base/Service/LatestRead';
import { ProviderListener } from '../../../base/Service/Provider';
import { ZRApp } from '../../../base/Service/ZRApp';
import { im } from '../../../im';
import { Channel } from '../../../im/Channel';
import { type Message, MessageStatus } from '../../../im/Message';
import { ChannelTypeGroup } from '../../../im/wire';
import { HallApiError, hallWriteErrorText } from '../../core/api/HallApiError';
import { HallEventMessageContent } from '../../core/events/HallEventMessageContent';
import { attemptFor, createHallRequestId, type HallRequestAttempt } from '../../core/requestIds';
import { whileVisible } from '../../core/stores/live';
import { getHallThanksIdentity } from '../../core/thanksIdentity';
import { untilAnswered } from '../../core/untilAnswered';
import { type HallThanksFields, type HallThanksRecord, parseThanksSentEvent } from '../rules/thanks';
import type { HallThanksClient, HallThanksList, HallThanksMember } from './HallThanksClient';

const POLL_MS = 15_000;
const MOST_SEEN = 200;
const MOST_RECENT = 8;
const MOST_CHOSEN = 500;

/** The thanks of one group, for as long as its chat is open. */
export class ThanksVM extends ProviderListener {
  list?: HallThanksList;
  /** The service's clock minus the local one. */
  clockOffset = 0;
  editing = false;
  members: HallThanksMember[] = [];
  readonly membersReading = new LatestRead(() => this.notifyListener());
  /** In the order in which they were chosen. */
  selected: string[] = [];
  effect?: HallThanksRecord;
  recent: HallThanksRecord[] = [];
  activating = '';

  private readonly channel: Channel;
  /** Only the latest reading counts, and none that began before a write. */
  private readonly reading = new LatestRead();
  private writing = false;
  private opening = false;
  private gone = false;
  /**
   * Ids of thanks already taken in, so that a message delivered twice plays once.
   */
  private readonly seen = new Set<string>();
  private attempt?: HallRequestAttempt;
  /**
   * A request id for each card. It outlives a failure, so pressing the card again repeats the same
   * request instead of making a second one.
   */
  private readonly activations = new Map<string, string>();
  private stops: (() => void)[] = [];

  constructor(
    readonly groupNo: string,
    private readonly client: HallThanksClient,
  ) {
    super();
    this.channel = new Channel(groupNo, ChannelTypeGroup);
  }

  override didMount(): void {
    this.gone = false;
    // Redraws the countdowns. It looks at the raw list, not at `pending`: when the last card
    // expires `pending` is already empty, yet one more redraw is needed to remove it.
    const ticking = setInterval(() => {
      if (this.list?.pending.length) this.notifyListener();
    }, 1000);
    const quickAction = (event: CustomEvent<HallQuickAction>) => {
      const { action, groupNo } = event.detail;
      if (action !== 'thanks' || groupNo !== this.groupNo) return;
      event.preventDefault();
      void this.openEditor();
    };
    window.addEventListener(HALL_QUICK_ACTION_EVENT, quickAction as EventListener);
    window.addEventListener('focus', this.poll);
    im.chatManager.addMessageListener(this.receive);
    // Each listener or timer started on mounting needs its counterpart here, or it would go on
    // after the chat is closed.
    this.stops = [
      whileVisible(POLL_MS, this.poll),
      subscribeChannelNotify((channel, key, on) => {
        if (key === 'effect' && !on && channel.isEqual(this.channel)) this.closeEffect();
      }),
      () => clearInterval(ticking),
      () => window.removeEventListener(HALL_QUICK_ACTION_EVENT, quickAction as EventListener),
      () => window.removeEventListener('focus', this.poll),
      () => im.chatManager.removeMessageListener(this.receive),
    ];
    this.poll();
  }

  override didUnMount(): void {
    this.gone = true;
    this.reading.drop();
    this.membersReading.drop();
    for (const stop of this.stops) stop();
  }

  get now(): number {
    return Date.now() + this.clockOffset;
  }

  /** What the user can still send. */
  get pending(): HallThanksRecord[] {
    // Expiry is judged afresh at each access, so a card disappears on time without another
    // reading.
    return (this.list?.pending ?? []).filter(
      ({ target_uid, status, expires_at }) =>
        target_uid === ZRApp.loginInfo.activeUID && status === 'pending' && Date.parse(expires_at) > this.now,
    );
  }

  async openEditor(): Promise<void> {
    // A second call while the first still waits is ignored; `finally` lowers the flag, so a
    // failure doesn't block the next try.
    if (this.opening) return;
    this.opening = true;
    try {
      // The right to edit comes from a fresh answer, since `list` may be missing or one polling
      // interval old.
      const { can_configure } = await this.read();
      if (this.gone) return;
      if (!can_configure) {
        toast.warning('仅主持人及以上可编辑感谢信息');
        return;
      }
      // A new message must not inherit the request id or the choice of the one before.
      this.attempt = undefined;
      this.selected = [];
      this.editing = true;
      this.loadMembers();
    } catch (failure) {
      if (!this.gone) toast.error(HallApiError.from(failure).msg || '感谢信息加载失败，请重试');
    } finally {
      this.opening = false;
    }
  }

  readonly loadMembers = () => {
    void this.membersReading.run(
      () => this.client.members(this.groupNo),
      (members) => {
        this.members = members;
      },
      '加载失败，请重试',
    );
  };

  toggle(uid: string): void {
    // The array is replaced, not changed in place, because `submit` holds on to the one it started
    // with through its repeats. With 500 chosen, a further uid is ignored, but removing one still
    // works.
    if (this.selected.includes(uid)) this.selected = this.selected.filter((other) => other !== uid);
    else if (this.selected.length < MOST_CHOSEN) this.selected = [...this.selected, uid];
    this.notifyListener();
  }

  clearSelection(): void {
    this.selected = [];
    this.notifyListener();
  }

  closeEditor(): void {
    this.editing = false;
    this.membersReading.drop();
    this.notifyListener();
  }

  /** Rejects for the editor to tell. Sent again unchanged, it happens once. */
  async submit(fields: HallThanksFields): Promise<void> {
    const { selected } = this;
    // The id is tied to members and fields as one text. `selected` is an ordered array, so the
    // same people picked in another order make a different text.
    this.attempt = attemptFor(this.attempt, JSON.stringify([selected, fields]));
    const { requestId } = this.attempt;
    await this.write(() =>
      untilAnswered((id) => this.client.create(this.groupNo, id, selected, fields), requestId),
    );
    // Reached only after success. A rejection leaves the editor open and `attempt` in place, which
    // is what lets an unchanged message be sent again under its old id.
    if (this.gone) return;
    this.attempt = undefined;
    toast.success('感谢信息已发送给所选主播');
    this.closeEditor();
    void this.read();
  }

  /** Sends a pending card to the chat. */
  async activate({ id }: HallThanksRecord): Promise<void> {
    if (this.activating) return;
    this.activating = id;
    this.notifyListener();
    const requestId = this.activations.get(id) ?? createHallRequestId();
    this.activations.set(id, requestId);
    try {
      await this.write(() =>
        untilAnswered((attempt) => this.client.activate(this.groupNo, id, attempt), requestId),
      );
      // Takes the card away at once; otherwise it would stay on offer until the next reading.
      if (this.list) this.list = { ...this.list, pending: this.list.pending.filter((one) => one.id !== id) };
    } catch (failure) {
      if (this.gone) return;
      toast.error(hallWriteErrorText(failure, '发送失败，请重试'));
      // Refused, not found or in conflict: the card shown may no longer match the service, so the
      // list is read without waiting for a poll.
      if ([403, 404, 409].includes(HallApiError.from(failure).status)) void this.read();
    } finally {
      this.activating = '';
      this.notifyListener();
    }
  }

  readonly closeEffect = () => {
    this.effect = undefined;
    this.notifyListener();
  };

  /** A reading that began before the write could bring back what it took away. */
  private async write(send: () => Promise<unknown>): Promise<void> {
    this.writing = true;
    this.reading.drop();
    try {
      await send();
    } finally {
      // Lowered after a failure too, or polling would stay off for good.
      this.writing = false;
    }
  }

  /**
   * Gives way to a reading or write under way and rests while the page is hidden. A direct `read`
   * makes none of these checks.
   */
  private readonly poll = () => {
    if (!this.reading.loading && !this.writing && !document.hidden) void this.read();
  };

  /**
   * One request serves two ends: `reading` takes the answer into the state if it still counts, and
   * the caller gets the same promise. So `openEditor` receives its answer or failure even if that
   * reading was dropped meanwhile.
   */
  private read(): Promise<HallThanksList> {
    const asked = this.client.list(this.groupNo);
    void this.reading.run(
      () => asked,
      (list) => this.take(list),
      (failure) => {
        // Without access everything on show goes, the editor included. Other failures leave the
        // last list standing, so a brief outage doesn't empty the screen.
        if (HallApiError.from(failure).status === 403) {
          this.list = undefined;
          this.editing = false;
          this.closeEffect();
        }
        return '感谢信息加载失败';
      },
    );
    return asked;
  }

  private take(list: HallThanksList): void {
    // A service ten seconds ahead gives about 10000, less the time the answer took to arrive. An
    // unreadable time gives NaN, which becomes 0, so the local clock is used.
    this.clockOffset = Date.parse(list.server_time) - Date.now() || 0;
    this.list = list;
    this.notifyListener();
  }

  private readonly receive = (message: Message) => {
    const { channel, status, messageSeq, fromUID, content } = message;
    if (!channel.isEqual(this.channel) || !(content instanceof HallEventMessageContent)) return;
    // Anybody could write a message that looks like thanks.
    const isSent = status === MessageStatus.Normal && messageSeq > 0;
    // The test for a missing sender matters while no identity is known: two missing values could
    // otherwise pass as equal.
    if (!isSent || !fromUID || fromUID !== getHallThanksIdentity()) return;
    const record = parseThanksSentEvent(content);
    if (record?.group_no !== this.groupNo || this.seen.has(record.id)) return;
    // Thanks whose time is over are neither shown nor remembered, but the poll below still runs.
    if (Date.parse(record.play_until) > this.now) {
      this.seen.add(record.id);
      // A Set keeps the order of insertion, so the 201st id pushes out the oldest.
      if (this.seen.size > MOST_SEEN) this.seen.delete([...this.seen][0]);
      this.recent = [...this.recent.filter(({ id }) => id !== record.id), record].slice(-MOST_RECENT);
      // With effects turned off the record still joins `recent`; only the card stays away. A newer
      // record replaces the one on show.
      if (getChannelNotify(this.channel, 'effect')) this.effect = record;
      this.notifyListener();
    }
    // Thanks were just sent, so the pending cards may have changed.
    this.poll();
  };
}
