/*
 * Edits one text of a group in place: its name, notice, remark, or the user's own nickname.
 * Leaving the field checks the text and, if it passes, runs a request; the result is then shown,
 * kept as unsaved or replaced by the stored text. Two refs carry the logic of conflicts: the
 * stored text as last heard of, and what it was when typing began. Only one request runs at a
 * time. Before a result reaches the field, it is checked that the user, the group and the
 * component are still the same.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import { SubscriberStatus } from '../../../base/Service/Const';
import { ChannelField } from '../../../base/Service/DataSource/DataSource';
import type { RouteContext } from '../../../base/Service/Route';
import type { ChannelSettingRouteData } from '../../../base/Service/RouteData';
import { askToLeave, useUnsent } from '../../../base/Service/unsent';
import { ZRApp } from '../../../base/Service/ZRApp';
import { answeredInTime } from '../../core/answeredInTime';
import { hallRequestErrorText } from '../../core/api/HallApiError';
import {
  parseGroupNotice,
  refreshGroupChannelInfo,
  saveGroupNotice,
  validateGroupNotice,
} from '../../core/groupNotice';
import { peekHallRoomProfile, putHallRoomProfile } from '../../core/roomProfiles';
import { HallTextArea, HallTextInput } from '../../core/views/HallTextFields';
import { useGrowingHeight, useUntilReleased } from '../kit/useGrowingHeight';
import './profileLine.css';

export type ProfileFieldKind = 'name' | 'notice' | 'remark' | 'nickname';

const kinds = {
  name: { label: '群聊名称', maxLength: 20 },
  notice: { label: '群公告', maxLength: 400 },
  remark: { label: '群聊备注', maxLength: 15 },
  nickname: { label: '我在本群的昵称', maxLength: 10 },
};

/**
 * More than this must be hidden before the ellipsis appears. With a visible height of 22, a
 * content height of 30 shows none, and one of 44 does.
 */
const HALF_A_LINE_PX = 11;

export interface HallGroupProfileFieldEditorProps {
  /** Of the settings page: its data is corrected at once after a write. */
  context: RouteContext;
  kind: ProfileFieldKind;
  value: string;
}

/** A text of the group that is edited where it stands. */
export function HallGroupProfileFieldEditor({ context, kind, value }: HallGroupProfileFieldEditorProps) {
  const { label, maxLength } = kinds[kind];
  // A function, so that code running after a wait reads the route's data as it is then, not as it
  // was at the render.
  const page = () => context.routeData<ChannelSettingRouteData>();
  const [draft, setDraft] = useState(value);
  const [saving, setSaving] = useState(false);
  /** The notice was saved but not read back: until it is, nobody may save it a second time. */
  const [needsRefresh, setNeedsRefresh] = useState(false);
  // Fixed at the first render. A nickname is written for this user only, and is refused once the
  // login or the group has changed.
  const [origin] = useState(() => ({ uid: ZRApp.loginInfo.uid, channel: page().channel }));
  // The stored text as last heard of. It is a ref so that a save under way sees a value that
  // arrives in the meantime.
  const known = useRef(value);
  /** What was known at the first key. */
  const began = useRef(value);
  /** Why the text in the field isn't stored, though it was left; it stays there until it is, or taken back. */
  const [unsaved, setUnsaved] = useState('');
  const [focused, setFocused] = useState(false);
  // Text counts as unsent when it was left without being stored, or while it is being changed.
  useUnsent(unsaved !== '' || (focused && draft !== value));
  // Unlike `saving`, this changes at once, so a second commit before the next render is stopped,
  // too.
  const busy = useRef(false);
  const mounted = useRef(true);
  const areaRef = useRef<HTMLTextAreaElement>(null);
  const isOpen = useUntilReleased(focused);
  useGrowingHeight(areaRef, draft, isOpen);
  /** Only its first line is in sight. */
  const [hasMore, setHasMore] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the element's height follows the text in it
  useLayoutEffect(() => {
    const area = areaRef.current;
    setHasMore(!isOpen && area !== null && area.scrollHeight > area.clientHeight + HALF_A_LINE_PX);
  }, [draft, isOpen]);

  // Remembers the last value from outside to notice a new one during the render. It is set at once
  // below, or the render would repeat without end.
  const [shownValue, setShownValue] = useState(value);
  if (shownValue !== value) {
    setShownValue(value);
    // A new value replaces the draft only if nothing of the user's own would be lost: the field is
    // untouched or not focused, no save is running, and no unsaved text is kept.
    if ((!focused || draft === shownValue) && !saving && !unsaved) setDraft(value);
    // The answer got lost, but it was stored.
    if (draft === value) setUnsaved('');
  }
  useEffect(() => {
    known.current = value;
  }, [value]);
  // Set to true in the effect as well, because React's strict mode runs the cleanup once and then
  // the effect again, which would leave it false.
  useEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);

  const canEdit = () => mayEdit(kind, page(), origin);
  // The known text moves along with the draft, so committing the same text again finds no change
  // and writes nothing.
  const show = (text: string) => {
    known.current = text;
    setDraft(text);
    setUnsaved('');
  };
  // Goes back to the known text rather than to `value`, which may lag behind just after a save.
  const reset = () => show(known.current);
  // Leaves the draft in the field and only states why it isn't stored.
  const keep = (reason: string) => {
    setUnsaved(reason);
    toast.warning(reason);
  };
  /** Somebody else has stored another text since this one was begun. */
  const isOvertaken = () => isShared(kind) && known.current !== began.current;
  const askAgain = () => {
    // Accepts the newer text as the starting point, so the next commit overwrites it, unless yet
    // another one has arrived by then.
    began.current = known.current;
    keep(`${label}已被其他成员更新，再次保存将覆盖，按 Esc 可改用新内容`);
  };
  /** Runs one write or read at a time; whoever asks `isCurrent` learns whether anybody still waits for it. */
  const run = async (work: (isCurrent: () => boolean) => Promise<void>) => {
    // Taken before the wait, to be compared with the login and the group afterwards.
    const { uid } = ZRApp.loginInfo;
    const { channel } = page();
    busy.current = true;
    setSaving(true);
    try {
      await work(() => mounted.current && ZRApp.loginInfo.uid === uid && page().channel.isEqual(channel));
    } finally {
      // Released after failures, too, and even when the component is gone; the state is set only
      // while it is mounted.
      busy.current = false;
      if (mounted.current) setSaving(false);
    }
  };

  // The order of the checks matters: first what needs no write, then what is refused, then
  // conflicts, and the request last.
  const commit = (typed: string) => {
    if (busy.current || needsRefresh) return;
    // Only a name loses the space around it; the other texts are stored as typed.
    const text = kind === 'name' ? typed.trim() : typed;
    // Clearing the field when no nickname is stored would change nothing, so it just brings back
    // the text shown before.
    const emptyNickname = kind === 'nickname' && !text && !page().subscriberOfMe?.remark;
    if (!canEdit() || text === known.current || emptyNickname) return reset();
    const refusal = refusalOf(kind, text);
    // A blank text holds nothing worth keeping, so the stored one returns. A text that is too long
    // stays in the field to be shortened.
    if (refusal && !text.trim()) {
      reset();
      toast.warning(refusal);
      return;
    }
    if (refusal) return keep(`${refusal}，尚未保存`);
    // Begun at A, with B stored by someone else and C typed: the first commit only warns, and the
    // second writes C over B.
    if (isOvertaken()) return askAgain();
    setUnsaved('');
    void run(async (isCurrent) => {
      // For a nickname the membership has to hold after the wait as well, not just the user and
      // the group.
      const counts = () => isCurrent() && (kind !== 'nickname' || canEdit());
      try {
        const shown =
          kind === 'notice' ? await saveNotice(text, isCurrent) : await answeredInTime(save(text));
        // Undefined means that there is nothing to show: either the reason was already given or
        // nobody waits for the answer any more.
        if (shown === undefined || !counts()) return;
        show(shown);
        page().refresh();
        toast.success(`${label}已保存`);
      } catch (failure) {
        // Whoever has gone on would take it for stored.
        if (!mounted.current) toast.error(`${label}：${hallRequestErrorText(failure)}`);
        if (!counts()) return;
        // A long text is kept for another try.
        if (kind === 'notice') setUnsaved(`${label}尚未保存`);
        else reset();
        toast.error(hallRequestErrorText(failure));
      }
    });
  };

  /** Stores it, corrects what the page knows, and gives what is to be shown. */
  const save = async (text: string): Promise<string | undefined> => {
    const source = ZRApp.dataSource.channelDataSource;
    const data = page();
    const { channel } = data;
    if (kind === 'nickname') {
      await source.subscriberAttrUpdate(channel, origin.uid, { remark: text });
      // Checked again before the members are touched, as the membership or the login may have
      // changed during the wait.
      if (!mounted.current || !canEdit()) return undefined;
      const { subscriberOfMe, subscribers, subscriberAll = [] } = page();
      // The same person may appear in several lists, possibly as separate objects, so each entry
      // gets the new nickname.
      for (const member of [subscriberOfMe, ...subscribers, ...subscriberAll]) {
        if (member?.uid === origin.uid) member.remark = text;
      }
      // With the nickname cleared, the field shows the member's own name.
      return text || subscriberOfMe?.name || '';
    }
    if (kind === 'remark') await source.updateSetting({ remark: text }, channel);
    else await source.updateField(channel, ChannelField.channelName, text);
    const info = data.channelInfo;
    if (info) {
      if (kind === 'name') {
        info.title = text;
        // A remark goes before the name: a group with the remark B that is renamed to A is still
        // displayed as B.
        Object.assign(info.orgData, { name: text, displayName: info.orgData.remark || text });
      } else {
        // Without a remark the display falls back to the title.
        Object.assign(info.orgData, { remark: text, displayName: text || info.title });
      }
    }
    // For a remark this is false. For a name, only a profile that is already held is corrected;
    // none is created.
    const profile = kind === 'name' && peekHallRoomProfile(channel.channelID);
    if (profile) putHallRoomProfile({ ...profile, group_name: text });
    return text;
  };

  const saveNotice = async (text: string, isCurrent: () => boolean): Promise<string | undefined> => {
    const data = page();
    // A getter, so that the save can ask for the channel info as it is at that moment.
    const getCurrentInfo = () => page().channelInfo;
    const { info, stale, refreshFailed } = await saveGroupNotice(data.channel, text, {
      isCurrent,
      getCurrentInfo,
    });
    // Else it would stand there as if it were the notice.
    if (stale && isCurrent() && isOvertaken() && known.current !== text) askAgain();
    // Comes after the question above, which has to be raised before a stale answer is dropped.
    if (stale || !isCurrent()) return undefined;
    if (refreshFailed) {
      // Locks the field until a refresh succeeds, because the text that was stored hasn't been
      // read back.
      setNeedsRefresh(true);
      toast.warning('群公告已保存，但资料刷新失败，请刷新后继续编辑');
      return undefined;
    }
    data.channelInfo = info;
    // Shows the notice as the returned info has it, not as it was typed.
    return parseGroupNotice(info).notice;
  };

  const refresh = () => {
    // Shares the flag with the saves, so a refresh never runs alongside one of them.
    if (busy.current) return;
    void run(async (isCurrent) => {
      try {
        const info = await refreshGroupChannelInfo(page().channel, isCurrent);
        // Without new info the lock stays, and the refresh can be tried again; the same holds
        // after a failure.
        if (!info || !isCurrent()) return;
        page().channelInfo = info;
        show(parseGroupNotice(info).notice);
        setNeedsRefresh(false);
        page().refresh();
        toast.success('群公告已刷新');
      } catch {
        if (isCurrent()) toast.warning('群公告资料刷新失败，请稍后重试');
      }
    });
  };

  const field = {
    className: `zr-hall-profile-field${isOpen ? ' is-open' : ''}`,
    value: draft,
    'aria-label': label,
    'aria-busy': saving,
    title: kind === 'remark' ? '群聊的备注仅自己可见' : draft,
    placeholder: kind === 'remark' ? '填写备注' : '未设置',
    disabled: saving || needsRefresh || !canEdit(),
    onChange: (text: string) => {
      // `draft` is still the text before this key. It equals the known one only at the first
      // change, so later keys leave the starting point alone.
      if (draft === known.current) began.current = draft;
      setDraft(text);
    },
    onFocus: () => setFocused(true),
    onCommit: (text: string) => {
      setFocused(false);
      commit(text);
    },
    onReset: async () => {
      // Only a notice is long enough to be missed. The question gives the focus back to whoever goes on.
      if (kind === 'notice' && draft !== known.current && !(await askToLeave())) return;
      setFocused(false);
      reset();
    },
  };
  return (
    <div className="zr-hall-profile-line">
      <span>{label}</span>
      {kind === 'notice' ? (
        <>
          <HallTextArea {...field} inputRef={areaRef} rows={1} />
          {hasMore && (
            <span className="zr-hall-profile-more" aria-hidden="true">
              …
            </span>
          )}
        </>
      ) : (
        <HallTextInput {...field} maxLength={maxLength} />
      )}
      {unsaved && (
        <p className="zr-hall-profile-unsaved" role="status">
          {unsaved}
        </p>
      )}
      {needsRefresh && (
        <div className="zr-hall-profile-refresh" role="status">
          群公告已保存，但最新资料尚未刷新。
          <button type="button" disabled={saving} onClick={refresh}>
            刷新群公告
          </button>
        </div>
      )}
    </div>
  );
}

/** Others may be editing it, too. */
function isShared(kind: ProfileFieldKind): boolean {
  return kind === 'name' || kind === 'notice';
}

/**
 * Judged from the page's data at the time of the call, so it can be asked again after a wait.
 */
function mayEdit(
  kind: ProfileFieldKind,
  page: ChannelSettingRouteData,
  origin: { uid: string; channel: ChannelSettingRouteData['channel'] },
): boolean {
  if (kind === 'name') return page.isManagerOrCreatorOfMe;
  if (kind === 'notice') return parseGroupNotice(page.channelInfo).canEdit;
  if (kind === 'remark') return true;
  const me = page.subscriberOfMe;
  // A nickname needs the same user and group as at the start, and a membership that is normal and
  // not deleted.
  return (
    origin.uid !== '' &&
    origin.uid === ZRApp.loginInfo.uid &&
    page.channel.isEqual(origin.channel) &&
    me?.uid === origin.uid &&
    me.status === SubscriberStatus.normal &&
    !me.isDeleted
  );
}

function refusalOf(kind: ProfileFieldKind, text: string): string | undefined {
  if (kind === 'notice') return validateGroupNotice(text);
  const { label, maxLength } = kinds[kind];
  if (kind === 'name' && !text.trim()) return `${label}不能为空`;
  // Counts UTF-16 units, so '🎤' takes two. An empty remark or nickname passes, which is how they
  // are cleared.
  if (text.length > maxLength) return `${label}不能超过${maxLength}个字符`;
}
