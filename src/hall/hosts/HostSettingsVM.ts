/*
 * Holds the state behind one hall's schedule dialog and carries out its reads and writes. `load`
 * gathers members, settings, runtime context and schedules; `pick` or `start` then fills `form`,
 * which goes through `passes` and `fieldsOf` into a request. The writes share `write`, which runs
 * one at a time and keeps an attempt per kind until it succeeds or is dropped. A conflict leads to
 * `tellFailure`, which reads the schedules again. After unmounting, `gone` keeps the results of
 * late answers out.
 */
import { toast } from '../../base/Components/Look/toast';
import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import type { HallApiClient } from '../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText } from '../core/api/HallApiError';
import { loadHallGroupMembers } from '../core/groupMembers';
import type { HallGearSchedule } from '../core/records/reports';
import type { HallGear } from '../core/records/runtime';
import type { HallGroupSettings } from '../core/records/settings';
import { attemptFor, type HallRequestAttempt } from '../core/requestIds';
import { readRuntimeContext } from '../core/runtime/readContext';
import { untilAnswered } from '../core/untilAnswered';
import type { FixedGearMember } from './FixedGearMemberModal';
import {
  clockToMinute,
  defaultScheduleWindow,
  fixedMemberLimit,
  minuteToClock,
  runtimeHosts,
  type ScheduleForm,
  scheduleDurationMinutes,
  scheduleFault,
} from './schedules';

export type HostSettingsView = 'list' | 'create-time' | 'create' | 'schedule';

/**
 * Keys both the stored attempts and the conflict messages. `create` has no such message, so a 409
 * there is reported like other failures.
 */
type Write = 'create' | 'update' | 'removeHost' | 'delete';

const MOST_HOSTS = 2;
/**
 * Makes a new object on each call, which matters because `isChanged` compares forms by identity.
 */
const emptyForm = (): ScheduleForm => ({ ...defaultScheduleWindow(), type: 'normal', hosts: [], fixed: [] });

/** The daily hours of one hall and who hosts them. */
export class HostSettingsVM extends ProviderListener {
  view: HostSettingsView = 'list';
  schedules: HallGearSchedule[] = [];
  selectedID = '';
  form = emptyForm();
  /** The form as it was opened, or read anew. */
  private began = this.form;
  settings?: HallGroupSettings;
  settingsError = '';
  /** Everybody who can be chosen or is named anywhere. */
  people: FixedGearMember[] = [];
  saving = false;
  readonly reading = new LatestRead(() => this.notifyListener());
  /**
   * An attempt outlives an ordinary failure, so `attemptFor` gets it together with the new
   * signature when the user tries again.
   */
  private attempts: Partial<Record<Write, HallRequestAttempt>> = {};
  private gone = false;

  constructor(
    private readonly groupNo: string,
    private readonly repository: HallApiClient,
    private readonly onSaved: () => void,
  ) {
    super();
  }

  override didMount(): void {
    this.gone = false;
  }

  /**
   * A write already sent is not called back; only what would follow its answer is left out.
   */
  override didUnMount(): void {
    this.gone = true;
    this.reading.drop();
  }

  get limit(): number {
    return fixedMemberLimit(this.settings);
  }

  /**
   * Falls back to the first schedule when the id matches none, as after `start`. Code that must
   * not touch another schedule has to look up the id itself, as `tellFailure` does.
   */
  get selected(): HallGearSchedule | undefined {
    return this.schedules.find(({ schedule_id }) => schedule_id === this.selectedID) ?? this.schedules[0];
  }

  nameOf(uid: string): string {
    return this.people.find((one) => one.uid === uid)?.name || uid;
  }

  namesOf(uids: string[]): string {
    return uids.map((uid) => this.nameOf(uid)).join('、');
  }

  /**
   * Fields passed together are assigned before the single notice, so listeners don't see a new
   * view with the old form.
   */
  change(change: Partial<Pick<HostSettingsVM, 'view' | 'form'>>): void {
    Object.assign(this, change);
    this.notifyListener();
  }

  /**
   * Compares objects, not contents: `edit` makes a new form each time, so a value changed and then
   * changed back still counts as an edit.
   */
  get isChanged(): boolean {
    return this.form !== this.began;
  }

  edit(change: Partial<ScheduleForm>): void {
    this.change({ form: { ...this.form, ...change } });
  }

  /** Who hosts or holds a place was confirmed: whatever is sent now is another write. */
  editPeople(change: Partial<Pick<ScheduleForm, 'hosts' | 'fixed'>>): void {
    delete this.attempts.update;
    delete this.attempts.create;
    this.edit(change);
  }

  async load(gear: HallGear | null | undefined): Promise<void> {
    const { groupNo, repository } = this;
    Object.assign(this, {
      view: 'list',
      schedules: [],
      selectedID: '',
      form: emptyForm(),
      settingsError: '',
    });
    this.settings = undefined;
    // These attempts were made against the list that has just been thrown away.
    delete this.attempts.update;
    delete this.attempts.delete;
    // The settings may fail alone: their error becomes text, recognised below by `typeof`, and the
    // list still appears while the form stays locked for want of a limit. A failure of any other
    // part fails the whole read.
    await this.reading.run(
      () =>
        Promise.all([
          loadHallGroupMembers(groupNo),
          repository.getSettings(groupNo).catch(hallRequestErrorText),
          readRuntimeContext(repository, groupNo),
          this.readSchedules(),
        ]),
      ([members, settings, context, schedules]) => {
        const hosts = runtimeHosts(context, gear);
        // The order decides the names, since `know` skips a uid that is there already: members
        // come first, then the hosts of the current run with their display names, and last the
        // uids from the schedules, which have only themselves as a name.
        this.people = members;
        this.know(hosts.map(({ uid, display_name }) => ({ uid, name: display_name || uid, avatar: '' })));
        if (typeof settings === 'string') {
          this.settingsError = settings;
          toast.error(settings);
        } else this.settings = settings;
        this.takeSchedules(schedules);
        this.selectedID = this.schedules[0]?.schedule_id ?? '';
      },
      hallRequestErrorText,
    );
    if (this.reading.error) toast.error(this.reading.error);
  }

  /** Into the form. */
  pick(schedule: HallGearSchedule): void {
    const { schedule_id, start_minute, end_minute, gear_type, host_uids, fixed_member_uids } = schedule;
    this.selectedID = schedule_id;
    // The form is about to hold other content, so an earlier attempt to save no longer belongs to
    // it.
    delete this.attempts.update;
    this.began = {
      start: minuteToClock(start_minute),
      end: minuteToClock(end_minute),
      type: gear_type,
      hosts: host_uids.slice(0, MOST_HOSTS),
      fixed: fixed_member_uids,
    };
    // Both must be the same object, or `isChanged` would be true right after opening.
    this.form = this.began;
    this.notifyListener();
  }

  open(schedule: HallGearSchedule): void {
    this.pick(schedule);
    this.change({ view: 'schedule' });
  }

  start(): void {
    this.selectedID = '';
    this.began = emptyForm();
    this.change({ form: this.began, view: 'create-time' });
  }

  /**
   * Picking the selected schedule again throws away the edits. After `start` no id matches, so the
   * first schedule in the list goes into the form.
   */
  backToList(): void {
    if (this.selected) this.pick(this.selected);
    this.change({ view: 'list' });
  }

  confirmTime(): void {
    if (this.passes('time')) this.change({ view: 'create' });
  }

  async create(): Promise<void> {
    if (this.saving || !this.passes('create')) return;
    const { groupNo, repository, form } = this;
    const fields = fieldsOf(form);
    await this.write('create', { group_no: groupNo, ...fields }, async (request_id) => {
      await repository.createGear(groupNo, { ...fields, request_id });
      // The next schedule usually follows this one.
      const end = fields.end_minute;
      // After 10:00 to 12:00 the length is 720 - 600 = 120, so the next form runs from 12:00 to
      // minute 840, which is 14:00. Late hours can push the sum past 1440: 21:00 to 23:00 gives
      // 1380 + 120 = 1500.
      const length = scheduleDurationMinutes(fields.start_minute, end);
      return async () => {
        // Type and hosts carry over to the next schedule; the fixed members don't.
        this.form = { ...form, start: form.end, end: minuteToClock(end + length), fixed: [] };
        toast.success('固定排档已保存，系统将每天自动开启');
        this.onSaved();
        // The schedule is saved by now, so a failed reread must not look like a failed save. It
        // becomes undefined, and the form stays open with the next hours.
        const items = await this.readSchedules().catch(() => undefined);
        if (items && !this.gone) {
          this.takeSchedules(items);
          this.view = 'list';
        }
      };
    });
  }

  /** Saves the schedule that is in the form. */
  async update(): Promise<void> {
    const schedule = this.selected;
    if (this.saving || !schedule || !this.passes('update')) return;
    await this.put('update', schedule, fieldsOf(this.form), '固定排档设置已保存', (next) => {
      // The form takes over what the server answered, not what was entered.
      this.pick(next);
      this.view = 'list';
    });
  }

  /**
   * Works from the row's schedule, not from the form, and sends the other fields unchanged. Of [a,
   * b] without a, [b] is sent; a lone host is refused before any request, as a schedule must keep
   * one.
   */
  async removeHost(schedule: HallGearSchedule, uid: string): Promise<void> {
    const { gear_type, start_minute, end_minute, fixed_member_uids } = schedule;
    if (this.saving || !schedule.host_uids.includes(uid)) return;
    const host_uids = schedule.host_uids.filter((host) => host !== uid);
    if (!host_uids.length) {
      toast.error('每个排档至少需要保留一位主持人，如需取消排档请使用右侧删除按钮');
      return;
    }
    const fields = { gear_type, start_minute, end_minute, host_uids, fixed_member_uids };
    await this.put('removeHost', schedule, fields, '主持人已移除', (next) => {
      if (this.selected?.schedule_id === next.schedule_id) this.pick(next);
    });
  }

  /** Resolves with whether it is gone. */
  delete({ schedule_id, version }: HallGearSchedule): Promise<boolean> {
    const { groupNo, repository } = this;
    const signature = { group_no: groupNo, schedule_id, base_version: version };
    return this.write('delete', signature, async (request_id) => {
      await repository.deleteGearSchedule(groupNo, schedule_id, { base_version: version, request_id });
      return () => {
        // Asked before `pick` below moves the selection on to another schedule.
        const wasSelected = this.selectedID === schedule_id;
        this.schedules = this.schedules.filter((one) => one.schedule_id !== schedule_id);
        // The first remaining schedule takes the place of the deleted one in the form, or an empty
        // form if none is left.
        if (wasSelected && this.schedules[0]) this.pick(this.schedules[0]);
        else if (wasSelected) this.form = emptyForm();
        this.view = 'list';
        toast.success('固定排档已删除');
        this.onSaved();
      };
    });
  }

  /**
   * Writes a whole schedule, naming the version it was based on. The answer replaces the old entry
   * in the list, so the next write starts from the version in that answer.
   */
  private put(
    kind: 'update' | 'removeHost',
    { schedule_id, version }: HallGearSchedule,
    fields: ReturnType<typeof fieldsOf>,
    done: string,
    take: (next: HallGearSchedule) => void,
  ): Promise<boolean> {
    const { groupNo, repository } = this;
    const signature = { group_no: groupNo, schedule_id, version, ...fields };
    return this.write(kind, signature, async (request_id) => {
      const update = { ...fields, request_id, base_version: version };
      const next = await repository.updateGearSchedule(groupNo, schedule_id, update);
      return () => {
        this.takeSchedules(this.schedules.map((one) => (one.schedule_id === schedule_id ? next : one)));
        take(next);
        toast.success(done);
        this.onSaved();
      };
    });
  }

  /** One at a time. `send` resolves with what comes of it, which is left out once nobody sees it. */
  private async write(
    kind: Write,
    signature: object,
    send: (requestId: string) => Promise<() => unknown>,
  ): Promise<boolean> {
    if (this.saving) return false;
    // Set before the first await, so a second press finds it and gets false. It stays set through
    // `finish` and through a reread after a conflict, which keeps other writes off a list about to
    // be replaced.
    this.saving = true;
    this.notifyListener();
    const attempt = attemptFor(this.attempts[kind], JSON.stringify(signature));
    this.attempts[kind] = attempt;
    let isDone = false;
    try {
      const finish = await untilAnswered(send, attempt.requestId);
      // From here on the write counts as done: should `finish` throw, the failure is shown, but
      // the caller still gets true.
      isDone = true;
      // `editPeople` or `pick` may have dropped the attempt while the request ran; only this very
      // attempt is removed.
      if (this.attempts[kind] === attempt) delete this.attempts[kind];
      if (!this.gone) await finish();
    } catch (failure) {
      if (!this.gone) await this.tellFailure(kind, failure);
    }
    this.saving = false;
    this.notifyListener();
    return isDone;
  }

  private async tellFailure(kind: Write, failure: unknown): Promise<void> {
    const warning = conflicts[kind];
    // Without a conflict to resolve, the message is enough, and the attempt is kept for the next
    // try.
    if (HallApiError.from(failure).status !== 409 || !warning) {
      toast.error(hallRequestErrorText(failure));
      return;
    }
    // The refused attempt named an outdated version; the next one is built on the list read below.
    delete this.attempts[kind];
    try {
      const items = await this.readSchedules();
      if (this.gone) return;
      this.takeSchedules(items);
      if (kind === 'update') {
        // Searched by id in the new list rather than through `selected`, which would quietly offer
        // the first schedule instead.
        const found = items.find(({ schedule_id }) => schedule_id === this.selectedID);
        // Once it is gone, the next save must not change another one.
        if (found) this.pick(found);
        else this.backToList();
      }
      toast.warning(warning);
    } catch (error) {
      if (!this.gone) toast.error(`固定排档已更新，但刷新失败：${hallRequestErrorText(error)}`);
    }
  }

  /**
   * An answer without `items` counts as an empty list.
   */
  private async readSchedules(): Promise<HallGearSchedule[]> {
    return (await this.repository.getGearSchedules(this.groupNo)).items ?? [];
  }

  private takeSchedules(schedules: HallGearSchedule[]): void {
    this.schedules = schedules;
    // Hosts and fixed members who aren't known yet are entered with their uid as name, so the
    // pickers can show them too.
    const uids = schedules.flatMap(({ host_uids, fixed_member_uids }) => [
      ...host_uids,
      ...fixed_member_uids,
    ]);
    this.know(uids.map((uid) => ({ uid, name: uid, avatar: '' })));
  }

  /** Those who are named somewhere but no longer members stand in front. */
  private know(people: FixedGearMember[]): void {
    // Looks at the growing list, so a uid that occurs twice is added once. Each newcomer goes in
    // front: a and then b end up as b, a.
    for (const person of people) {
      if (!this.people.some(({ uid }) => uid === person.uid)) this.people = [person, ...this.people];
    }
  }

  /**
   * Shows the fault itself, so callers only have to stop when this is false.
   */
  private passes(step: 'time' | 'create' | 'update'): boolean {
    const fault = scheduleFault(step, this.form, this.settings);
    if (fault) toast.error(fault);
    return !fault;
  }
}

const conflicts: Partial<Record<Write, string>> = {
  update: '固定排档已被更新，请确认最新设置后再次保存',
  removeHost: '固定排档已被更新，请确认最新主持人',
  delete: '固定排档已被更新，请确认后再次删除',
};

/** Of a form that has passed its checks. */
function fieldsOf({ start, end, type, hosts, fixed }: ScheduleForm) {
  // 08:00 to 09:00 becomes 480 and 540. The fallback 0 would mean midnight, which is why the
  // checks must come first. `put` takes its field type from here, so a new field has to be added
  // in `removeHost` as well.
  return {
    gear_type: type,
    start_minute: clockToMinute(start) ?? 0,
    end_minute: clockToMinute(end) ?? 0,
    host_uids: hosts,
    fixed_member_uids: fixed,
  };
}
