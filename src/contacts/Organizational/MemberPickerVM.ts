import type { IndexTableItem } from '../../base/Components/IndexTable/itemIndex';
import { toast } from '../../base/Components/Look/toast';
import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { failureMessage } from '../../base/Utils/Failure';
import { heardSoon } from '../../base/Utils/heardSoon';
import { requestIds } from '../../base/Utils/requestIds';
import { SuperGroup } from '../../base/Utils/SuperGroup';
import { im } from '../../im';
import type { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { candidatesOf, type LetterGroup, listed, toggled } from './pickerRules';

export enum OrganizationalGroupNewAction {
  createGroup = 0,
  AddMember = 1,
}

const MOST_MEMBERS = 5000;
const newGroupID = requestIds('group');

/** Picks contacts, then makes a group of them or adds them to a chat. */
export class MemberPickerVM extends ProviderListener {
  isOpen = false;
  search = '';
  /** Who can be chosen and fits the search. */
  groups: LetterGroup[] = [];
  chosen: IndexTableItem[] = [];
  /** Who can be chosen at all. */
  readonly reading = new LatestRead(() => this.notifyListener());
  submitting = false;
  private candidates: IndexTableItem[] = [];
  /** Of those who are chosen: whoever asks again because no answer came doesn't get a second group. */
  private attempt = '';

  constructor(
    readonly channel: Channel,
    readonly action: OrganizationalGroupNewAction,
  ) {
    super();
  }

  get hasCandidates(): boolean {
    return this.candidates.length > 0;
  }

  get canConfirm(): boolean {
    const { loading, error } = this.reading;
    return !this.submitting && !loading && !error && this.chosen.length > 0;
  }

  override didUnMount(): void {
    this.reading.drop();
  }

  open(): void {
    this.isOpen = true;
    this.search = '';
    this.candidates = [];
    this.groups = [];
    this.loadCandidates();
  }

  /** Does nothing while a request runs: its outcome must be seen. */
  close(): void {
    if (this.submitting) return;
    this.reading.drop();
    this.isOpen = false;
    this.chosen = [];
    this.notifyListener();
  }

  async loadCandidates(): Promise<void> {
    const ask = async () => {
      // Without friends, or not known yet, because start-up could not ask for them.
      if (!ZRApp.dataSource.contactsList.length) await ZRApp.dataSource.contactsSync();
      return membersOf(this.channel);
    };
    const take = (members: string[]) => {
      this.candidates = candidatesOf(ZRApp.dataSource.contactsList, members);
      this.groups = listed(this.candidates, this.search);
    };
    await this.reading.run(ask, take, '联系人加载失败，请重试');
  }

  find(text: string): void {
    this.search = text;
    this.groups = listed(this.candidates, text);
    this.notifyListener();
  }

  /** Whom ordinary members invite, the group's managers have to let in. */
  private needsApproval(): boolean {
    const isChecked = im.channelManager.getChannelInfo(this.channel)?.orgData.invite === 1;
    return isChecked && !im.channelManager.getSubscribe(this.channel, ZRApp.loginInfo.uid)?.role;
  }

  toggle(person: IndexTableItem): void {
    const shown = this.groups.flatMap(({ people }) => people);
    this.chosen = toggled(this.chosen, shown, person);
    this.attempt = newGroupID();
    this.notifyListener();
  }

  async confirm(): Promise<void> {
    if (!this.canConfirm) return;
    this.submitting = true;
    this.notifyListener();
    const uids = this.chosen.map(({ id }) => id);
    const isNew = this.action === OrganizationalGroupNewAction.createGroup;
    const source = ZRApp.dataSource.channelDataSource;
    try {
      await heardSoon<unknown>(
        isNew ? source.createChannel(uids, this.attempt) : source.addSubscribers(this.channel, uids),
      );
      if (!isNew && this.needsApproval()) toast.success('已发送邀请，等待群主或管理员确认');
      this.submitting = false;
      this.close();
    } catch (failure) {
      this.submitting = false;
      this.notifyListener();
      toast.error(failureMessage(failure, isNew ? '创建群聊失败，请重试' : '添加成员失败，请重试'));
    }
  }
}

/** Who is in the chat already; nobody while there is none yet. */
async function membersOf(channel: Channel): Promise<string[]> {
  if (!channel.channelID.trim()) return [];
  if (channel.channelType === ChannelTypePerson) return [channel.channelID];
  const isSuper = im.channelManager.getChannelInfo(channel)?.orgData.group_type === SuperGroup;
  if (isSuper) {
    const query = { page: 1, limit: MOST_MEMBERS };
    const members = await ZRApp.dataSource.channelDataSource.subscribers(channel, query);
    return members.map(({ uid }) => uid);
  }
  await im.channelManager.syncSubscribes(channel);
  return im.channelManager.getSubscribes(channel).map(({ uid }) => uid);
}
