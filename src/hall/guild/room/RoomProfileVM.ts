/*
 * Holds one hall's profile for an editing page and merges what comes from its own reads, from the
 * shared copies and from its own writes. Until the first read has ended, heard keeps arrivals
 * aside; afterwards they go through receive to apply, which fills the fields, shares the profile
 * if asked and tells the listeners. Changes go through write one after another, and profiles that
 * arrive meanwhile are held until flushHeld weighs them against the answer. An update sends the
 * version it builds on, so put stores one answer before the next write starts.
 */
import { toast } from '../../../base/Components/Look/toast';
import { ChannelField } from '../../../base/Service/DataSource/DataSource';
import { onConnected } from '../../../base/Service/onConnected';
import { ProviderListener } from '../../../base/Service/Provider';
import { ZRApp } from '../../../base/Service/ZRApp';
import { Channel } from '../../../im/Channel';
import { ChannelTypeGroup } from '../../../im/wire';
import { answeredInTime } from '../../core/answeredInTime';
import { HallApiClient } from '../../core/api/HallApiClient';
import { hallErrorText, hallRequestErrorText } from '../../core/api/HallApiError';
import type { RoomProfile, RoomProfileChanges, RoomProfileOptions } from '../../core/records/guild';
import { loadHallRoomProfile, putHallRoomProfile, subscribeHallRoomProfile } from '../../core/roomProfiles';
import { stopAll, whileVisible } from '../../core/stores/live';
import { compareDigitVersions } from '../../core/versions';

/** For versions that are known to be digits. */
export const compareDecimalVersions = compareDigitVersions;

export type RoomRepository = Pick<
  HallApiClient,
  'getRoomProfile' | 'getRoomProfileOptions' | 'updateRoomProfile'
>;

type RoomField = 'name' | 'room';

const REFRESH_MS = 60_000;

/**
 * How a hall presents itself, while somebody may be changing it here and others elsewhere. The answer of an own
 * write is never replaced by something older; what arrives during one waits for its end.
 */
export class RoomProfileVM extends ProviderListener {
  options?: RoomProfileOptions;
  /** What is typed. Neither is touched while it has the focus, or waits to be saved. */
  name = '';
  room = '';
  focused?: RoomField;
  private readonly unsaved = new Set<RoomField>();
  /** There is one write at a time: others wait for it, so that nothing has to be locked meanwhile. */
  private writing = false;
  private written?: Promise<boolean>;
  savingType = '';
  /** The first answer is there. */
  settled = false;

  private ownWrites = 0;
  private held?: RoomProfile;
  /**
   * The newest profile heard of before the first read ended, which is then preferred to the read's
   * own answer.
   */
  private candidate?: RoomProfile;
  private invalidated = false;
  /**
   * Number of the newest read. An answer whose number is no longer this one is ignored, so raising
   * it also cancels the reads under way.
   */
  private latestLoad = 0;
  private latestOptions = 0;
  private gone = false;
  private stops: (() => void)[] = [];

  constructor(
    readonly groupNo: string,
    public profile: RoomProfile | undefined,
    private readonly onChange: (profile: RoomProfile) => void = () => {},
    readonly repository: RoomRepository = new HallApiClient(),
  ) {
    super();
    // A profile of another hall is dropped before the fields are filled from it.
    if (profile?.group_no !== groupNo) this.profile = undefined;
    this.name = this.profile?.group_name ?? '';
    this.room = this.profile?.platform_room_id ?? '';
  }

  override didMount(): void {
    this.gone = false;
    const refresh = () => {
      // Before the first read has ended, a refresh would raise latestLoad and make that read's
      // answer count as outdated.
      if (!this.settled || document.visibilityState !== 'visible') return;
      void this.loadOptions();
      void this.reload(true);
    };
    window.addEventListener('focus', refresh);
    // Subscribed before the first read starts, so that a profile shared during it isn't missed.
    this.stops = [
      subscribeHallRoomProfile((groupNo, profile) => this.heard(groupNo, profile)),
      whileVisible(REFRESH_MS, refresh),
      onConnected(refresh),
      () => window.removeEventListener('focus', refresh),
    ];
    void this.firstLoad();
    void this.loadOptions(true);
  }

  override didUnMount(): void {
    this.gone = true;
    this.latestLoad += 1;
    this.latestOptions += 1;
    stopAll(this.stops);
  }

  get mayEdit(): boolean {
    return !!this.profile?.permissions.can_edit;
  }

  // What arrives

  private async firstLoad(): Promise<void> {
    const { ownWrites, profile: start } = this;
    this.latestLoad += 1;
    const load = this.latestLoad;
    let found: RoomProfile | undefined;
    let failure: unknown;
    try {
      found = await loadHallRoomProfile(this.groupNo, this.repository as HallApiClient);
    } catch (error) {
      failure = error;
    }
    if (this.gone) return;
    const { candidate, invalidated } = this;
    const isOutdated = invalidated && !candidate;
    if (found && load === this.latestLoad && !isOutdated) {
      // An answer may replace the profile the page was opened with as long as neither an own write
      // nor another version has come since the request.
      const isUntouched = this.ownWrites === ownWrites && (!start || this.profile?.version === start.version);
      if (!this.profile || isUntouched) {
        if (candidate) this.receive(candidate, true);
        else this.apply(found, { share: false });
      } else if (candidate && compareDecimalVersions(candidate.version, this.profile.version) >= 0) {
        this.receive(candidate, true);
      }
    } else if (!found) {
      // A failed read goes unmentioned when a shared profile has arrived in its place, or when a
      // reload follows anyway.
      if (candidate) this.receive(candidate, true);
      else if (!invalidated) toast.error(hallErrorText(failure));
    }
    this.settled = true;
    this.notifyListener();
    // The copy was dropped while this read ran, so its answer may be outdated and another read
    // replaces it.
    if (isOutdated) void this.reload();
  }

  private heard(groupNo?: string, profile?: RoomProfile): void {
    // No group number means that the news concerns all halls.
    if (groupNo !== undefined && groupNo !== this.groupNo) return;
    // apply sets profile before it shares it, so the same object coming back ends here and doesn't
    // go round in a circle.
    if (profile && profile === this.profile) return;
    if (!profile) void this.loadOptions();
    if (this.settled) {
      if (!profile) {
        void this.reload();
        return;
      }
      this.latestLoad += 1;
      this.receive(profile);
      return;
    }
    this.invalidated = !profile;
    const isNewer = !this.candidate || !profile || !isOlder(profile, this.candidate);
    if (isNewer) this.candidate = profile;
  }

  /** Failures are silent: what is shown stays. */
  private async reload(force = false): Promise<void> {
    this.latestLoad += 1;
    const load = this.latestLoad;
    try {
      const profile = await loadHallRoomProfile(this.groupNo, this.repository as HallApiClient, force);
      if (load === this.latestLoad) this.receive(profile);
    } catch {
      // The next refresh tries again.
    }
  }

  private async loadOptions(first = false): Promise<void> {
    this.latestOptions += 1;
    const load = this.latestOptions;
    try {
      const options = await this.repository.getRoomProfileOptions(this.groupNo);
      if (load !== this.latestOptions) return;
      this.options = options;
      this.notifyListener();
    } catch (failure) {
      if (first && load === this.latestOptions) toast.error(hallErrorText(failure));
    }
  }

  private apply(profile: RoomProfile, { own = false, share = true } = {}): void {
    if (own) this.ownWrites += 1;
    this.profile = profile;
    for (const field of ['name', 'room'] as const) {
      if (this.focused !== field && !this.unsaved.has(field)) this[field] = this.stored(field);
    }
    if (share) putHallRoomProfile(profile);
    this.onChange(profile);
    this.notifyListener();
  }

  private stored(field: RoomField): string {
    return (field === 'name' ? this.profile?.group_name : this.profile?.platform_room_id) ?? '';
  }

  private receive(profile: RoomProfile, share = false): void {
    if (profile.group_no !== this.groupNo || profile === this.profile) return;
    if (!this.writing) {
      this.apply(profile, { share });
      return;
    }
    if (!this.held || !isOlder(profile, this.held)) this.held = profile;
    if (!this.profile) return;
    // Just guild and permissions move over; the version stays that of the shown profile, so
    // flushHeld can still tell whether the held one is newer.
    this.profile = withRights(this.profile, this.held);
    this.onChange(this.profile);
    this.notifyListener();
  }

  private flushHeld(): void {
    const { held, profile } = this;
    this.held = undefined;
    if (!held) return;
    // If the write was answered with version 3, a held 4 replaces it, while a held 2 or 3 gives it
    // just guild and permissions.
    const isNewer = !profile || compareDecimalVersions(held.version, profile.version) > 0;
    this.apply(isNewer ? held : withRights(profile, held));
  }

  // Own changes

  private save(changes: RoomProfileChanges): Promise<boolean> {
    return this.write(() => this.put(changes));
  }

  private async put(changes: RoomProfileChanges): Promise<boolean> {
    try {
      // Read when the write's turn has come, not when it was queued, so that it is the version the
      // previous write was answered with.
      const { version } = this.profile!;
      const saved = await answeredInTime(this.repository.updateRoomProfile(this.groupNo, changes, version));
      // What waits to be saved builds on it, also when the page has been left.
      this.profile = saved;
      if (this.gone) return false;
      this.apply(saved, { own: true });
    } catch (failure) {
      if (!(await this.isStored(changes, failure))) return false;
    }
    toast.success('厅资料已保存');
    return true;
  }

  /** A failure may only mean that the answer got lost: what is stored now decides, and is shown. */
  private async isStored(
    changes: RoomProfileChanges & { group_name?: string },
    failure: unknown,
  ): Promise<boolean> {
    // Asks the repository directly, since the shared copy may predate the write.
    const now = await this.repository.getRoomProfile(this.groupNo).catch(() => undefined);
    if (now && !this.gone) this.apply(now, { own: true });
    // Changes name platform_code and room_type_code while a profile nests them, so they are laid
    // out flat for the comparison by name. If room_type_code was to become male and the stored
    // type is order, the change isn't done.
    const stored = { ...now, platform_code: now?.platform?.code, room_type_code: now?.room_type?.code };
    const isDone =
      !!now &&
      Object.entries(changes).every(([name, value]) => (stored[name as keyof typeof stored] ?? '') === value);
    if (!isDone) toast.error(hallRequestErrorText(failure));
    return isDone;
  }

  /** One at a time. Whatever comes meanwhile waits, and starts from what was saved before it. */
  private async write(work: () => Promise<boolean>): Promise<boolean> {
    // A loop, not a single wait: of several waiting writes the first to wake sets writing again,
    // and the others have to wait for its promise. work has to end without rejecting, since
    // writing is set back in then.
    while (this.writing) await this.written;
    this.writing = true;
    this.written = work().then((saved) => {
      this.writing = false;
      if (!this.gone) {
        this.flushHeld();
        this.notifyListener();
      }
      return saved;
    });
    return this.written;
  }

  type(field: RoomField, text: string): void {
    this[field] = text;
    this.notifyListener();
  }

  /** A field was left without saving it. */
  reset(field: RoomField): void {
    this.focused = undefined;
    this.type(field, this.stored(field));
  }

  /** A field was left: its text stays until its turn has come. What can't be saved goes back. */
  private async commit(field: RoomField, save: () => Promise<boolean> | false): Promise<void> {
    this.focused = undefined;
    this.unsaved.add(field);
    await this.write(async () => {
      this.unsaved.delete(field);
      // Asked at its turn, because the right to edit may have changed while the write waited.
      const saved = this.mayEdit && (await save());
      // Unchanged text counts as not saved too: with 晚风 stored, ' 晚风 ' is trimmed, found equal and
      // replaced by the stored spelling. A field that has the focus again is left alone.
      if (!saved && this.focused !== field) this.type(field, this.stored(field));
      return saved;
    });
  }

  saveName(text: string): Promise<void> {
    const name = text.trim();
    return this.commit('name', () => {
      if (!name) toast.warning('厅名称不能为空');
      return !!name && name !== this.profile!.group_name && this.rename(name);
    });
  }

  private async rename(name: string): Promise<boolean> {
    const channel = new Channel(this.groupNo, ChannelTypeGroup);
    try {
      await answeredInTime(
        ZRApp.dataSource.channelDataSource.updateField(channel, ChannelField.channelName, name),
      );
      if (this.gone) return true;
      // The result of updateField isn't used; the present profile is copied with the new name and
      // keeps its version.
      this.apply({ ...this.profile!, group_name: name }, { own: true });
    } catch (failure) {
      if (!(await this.isStored({ group_name: name }, failure))) return false;
    }
    toast.success('厅名称已保存');
    return true;
  }

  saveRoom(text: string): Promise<void> {
    const room = text.trim();
    return this.commit('room', () => {
      const { platform } = this.profile!;
      // Compared before the platform is looked at, so leaving the field unchanged brings no
      // warning.
      if (room === this.stored('room')) return false;
      if (!platform) toast.warning('请先选择平台');
      return !!platform && this.put({ platform_room_id: room });
    });
  }

  readonly savePlatform = async (code: string): Promise<boolean> =>
    code === this.profile?.platform?.code || this.save({ platform_code: code, platform_room_id: '' });

  /** Whether the choice stands, so that its menu may close. */
  async saveType(code: string): Promise<boolean> {
    // A second choice is refused until the first is answered, also while that one still waits
    // behind another write.
    if (this.savingType) return false;
    if (code === this.profile?.room_type?.code) return true;
    this.savingType = code;
    const saved = await this.save({ room_type_code: code });
    this.savingType = '';
    this.notifyListener();
    return saved;
  }
}

/**
 * Equal versions aren't older, so of two with the same version the later arrival is kept.
 */
const isOlder = (one: RoomProfile, other: RoomProfile) =>
  compareDecimalVersions(one.version, other.version) < 0;

/** Guild and rights count at once, whatever else of a profile has to wait. */
const withRights = (profile: RoomProfile, { guild, permissions }: RoomProfile): RoomProfile => ({
  ...profile,
  guild,
  permissions,
});
