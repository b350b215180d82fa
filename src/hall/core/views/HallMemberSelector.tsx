/*
 * Offers a searchable list of people, of whom one is picked by a press. `memberGroups` filters and
 * orders the members anew on each render, and `HallMemberSelector` draws one section for each
 * group it returns. The component keeps no state: keyword and selection come in as props, and
 * typing or pressing only calls `onKeywordChange` or `onSelect`. The same role label that puts a
 * member into the first group is drawn as the chip beside the name.
 */
import type { GroupRole } from '../../../base/Service/Const';
import { compareZhText } from '../../../base/Utils/compareZhText';
import { getPinyin } from '../../../base/Utils/pinyin';
import {
  groupMembersByInitial,
  hallMemberInitial,
  hallMemberName,
  hallRoleLabel,
  hallRoleRank,
  initialGroupLabel,
  isMemberFound,
  type MemberGroup,
} from '../runtime/members';
import { HallRoleChip } from './HallRoleChip';
import { HallSearchField } from './HallSearchField';
import { moveInEntries } from './moveInEntries';
import './hallMemberSelector.css';

export interface HallSelectorMember {
  uid: string;
  name: string;
  ownName?: string;
  /** Address of the picture, or "". */
  avatar: string;
  role: GroupRole;
  isHost?: boolean;
  disabled?: boolean;
  /**
   * Shown beside the name and as the tooltip. It does not bar the member by itself; `disabled`
   * does.
   */
  disabledReason?: string;
}

export interface HallMemberSelectorProps {
  members: HallSelectorMember[];
  /** Kept by the parent. */
  keyword: string;
  selectedUID?: string;
  currentUID?: string;
  searchLabel: string;
  searchPlaceholder?: string;
  selectAriaPrefix: string;
  emptyText?: string;
  onKeywordChange: (keyword: string) => void;
  /**
   * Gets the whole member, not just the uid.
   */
  onSelect: (member: HallSelectorMember) => void;
}

/** Chooses one person: those with a role first, the others by initial. */
export function HallMemberSelector(props: HallMemberSelectorProps) {
  const { members, keyword, selectedUID = '', currentUID = '' } = props;
  const { searchLabel, searchPlaceholder = '搜索主播名称', selectAriaPrefix } = props;
  const { emptyText = '暂无可选主播', onKeywordChange, onSelect } = props;
  const groups = memberGroups(members, keyword);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of its entries
    <div className="zr-hall-member-selector" onKeyDown={moveInEntries}>
      <HallSearchField
        value={keyword}
        label={searchLabel}
        placeholder={searchPlaceholder}
        onChange={onKeywordChange}
      />
      {groups.map(({ key, label, items }) => (
        <section key={key} className="zr-hall-member-selector-group" aria-label={label}>
          <h4>{label}</h4>
          <div className="zr-hall-member-selector-members">
            {items.map((member) => {
              const name = hallMemberName(member);
              const role = hallRoleLabel(member);
              // The user's own entry says 我 even if it has a reason for being disabled; the
              // tooltip still tells that reason.
              const note = member.uid === currentUID ? '我' : member.disabledReason;
              return (
                <button
                  key={member.uid}
                  type="button"
                  aria-label={`${selectAriaPrefix} ${name}`}
                  aria-pressed={member.uid === selectedUID}
                  title={member.disabledReason || member.uid}
                  disabled={member.disabled}
                  onClick={() => onSelect(member)}
                >
                  {member.avatar ? (
                    // In halls of thousands, all pictures at once would stop the page.
                    <img loading="lazy" src={member.avatar} alt="" />
                  ) : (
                    <span className="zr-hall-initial">{hallMemberInitial(member)}</span>
                  )}
                  <span className="zr-hall-member-selector-name">{name}</span>
                  {role && <HallRoleChip label={role} />}
                  {note && <small>{note}</small>}
                </button>
              );
            })}
          </div>
        </section>
      ))}
      {groups.length === 0 && (
        <p className="zr-hall-member-selector-empty">{keyword ? '没有匹配的主播' : emptyText}</p>
      )}
    </div>
  );
}

/**
 * Returns no group at all when nobody matches, which is what brings up the empty text.
 */
function memberGroups(members: HallSelectorMember[], keyword: string): MemberGroup<HallSelectorMember>[] {
  const wanted = keyword.trim().toLowerCase();
  // Pinyin lets Latin letters find a Chinese name. It is worked out only for members the first
  // test did not find; with an empty keyword everybody passes.
  const found = members.filter(
    (member) =>
      isMemberFound(member, wanted) || getPinyin(hallMemberName(member)).toLowerCase().includes(wanted),
  );
  // Sorting in place is harmless to the caller's `members`, because `filter` has made a new array.
  // Rank decides first, and the name only between equal ranks.
  const special = found
    .filter((member) => hallRoleLabel(member))
    .sort((a, b) => hallRoleRank(a) - hallRoleRank(b) || compareZhText(hallMemberName(a), hallMemberName(b)));
  // The opposite of the filter above, so each member found lands in exactly one of the two parts.
  const others = groupMembersByInitial(
    found.filter((member) => !hallRoleLabel(member)),
    hallMemberName,
  );
  // Without this, a search that finds only ordinary members would show an empty first section.
  if (!special.length) return others;
  const label = initialGroupLabel('厅主/管理员/主持', special.length);
  return [{ key: 'special', label, items: special }, ...others];
}
