/*
 * Lists a group's top cards by owner, and lets cards be given and deleted. The upper component
 * holds the cards, the grantable types, the filters, the selection and the pending deletion; the
 * list below it only derives what to show and reports changes back. Giving swaps the whole dialog
 * for a form, which gets the same loading function to refresh the list. Deleting goes from chosen
 * groups to their cards, through a confirmation, to the requests and another read.
 */
import { Button } from 'antd';
import { useCallback, useEffect, useState } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { ConfirmDialog } from '../../../base/Components/Look/ConfirmDialog';
import { Icon } from '../../../base/Components/Look/Icon';
import { Empty, Failed, Loading } from '../../../base/Components/Look/States';
import { toast } from '../../../base/Components/Look/toast';
import { useReading } from '../../../base/Service/useReading';
import { compareZhText } from '../../../base/Utils/compareZhText';
import { useBusy } from '../../../base/Utils/useBusy';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText } from '../../core/api/HallApiError';
import type { HallTopCard } from '../../core/records/runtime';
import type { HallTopCardType } from '../../core/records/settings';
import { untilAnswered } from '../../core/untilAnswered';
import { HallModal } from '../../core/views/HallModal';
import { HallSearchField } from '../../core/views/HallSearchField';
import { groupTopCards, type HallTopCardGroup, loadAllTopCardPages, topCardExpiryText } from './cardGroups';
import { GrantForm } from './GrantForm';
import { HallTopCardFace } from './HallTopCardFace';
import { filterMenuID, HallTopCardTypeFilter } from './HallTopCardTypeFilter';
import './topCardSettings.css';

interface HallTopCardSettingsModalProps {
  visible: boolean;
  groupNo: string;
  repository: HallApiClient;
  /** Cards were given or deleted. */
  onChanged: () => void;
  onClose: () => void;
}

/** All top cards of a group, for its managers. Each opening starts afresh. */
export function HallTopCardSettingsModal({ visible, ...props }: HallTopCardSettingsModalProps) {
  // The key remounts it for another group, so a selection made in one group can't be deleted in
  // another.
  return visible && <TopCardSettings key={props.groupNo} {...props} />;
}

/** What is to be deleted: these cards, or every card there is. */
interface Deletion {
  /**
   * Sends one request for the whole group instead of one for each card.
   */
  all: boolean;
  cards: HallTopCard[];
}

/** What of the list is shown. */
interface ListView {
  keyword: string;
  /** Empty for cards of all types. */
  type: string;
  /** Owners whose cards are folded away. */
  closed: string[];
}

/**
 * Where the view starts and what it returns to after cards were given.
 */
const everything: ListView = { keyword: '', type: '', closed: [] };

/**
 * Owns the state and every request; OwnerList and GrantForm work through what it passes them.
 */
function TopCardSettings(props: Omit<HallTopCardSettingsModalProps, 'visible'>) {
  const { groupNo, repository, onChanged, onClose } = props;
  // Undefined before the first read and after a failed one. The dialog then shows loading or the
  // error instead of a list.
  const [cards, setCards] = useState<HallTopCard[]>();
  const [types, setTypes] = useState<HallTopCardType[]>([]);
  const [view, setView] = useState(everything);
  const [granting, setGranting] = useState(false);
  const [managing, setManaging] = useState(false);
  // Keys of groups, not IDs of cards: a group is chosen as a whole.
  const [selected, setSelected] = useState<string[]>([]);
  // Set while the confirmation is open and until the deletion has ended.
  const [deletion, setDeletion] = useState<Deletion>();
  const [busy, run] = useBusy();
  const reading = useReading();

  /** Resolves with whether it succeeded. Else the list may hold what is gone: nothing more is done to it. */
  const load = useCallback(async () => {
    // Cards and settings are read side by side and taken over together; if either fails, neither
    // is replaced by this read.
    const read = await reading.run(
      () =>
        Promise.all([
          loadAllTopCardPages(
            (cursor) => repository.getTopCards(groupNo, { cursor, limit: 100 }),
            () => true,
          ),
          repository.getSettings(groupNo),
        ]),
      ([cards, { top_card }]) => {
        setCards(cards);
        // Only enabled types can be given. Cards of a disabled type still appear, since the list
        // is built from the cards.
        setTypes(top_card.types.filter(({ enabled }) => enabled));
      },
      hallRequestErrorText,
    );
    // Without an error the list is left as it is, even though the read didn't succeed.
    if (!read && reading.error) {
      setCards(undefined);
      toast.error(reading.error);
    }
    // GrantForm waits for this to decide whether it may close.
    return read;
  }, [reading, repository, groupNo]);
  useEffect(() => void load(), [load]);

  const groups = groupTopCards(cards ?? [], true);
  // Goes from keys back to cards through the current groups, so a key whose group has gone since
  // adds nothing.
  const chosenCards = groups.filter(({ key }) => selected.includes(key)).flatMap((group) => group.cards);
  // Deletes what was confirmed and reads the list again. The cards come with the argument, so
  // changes of the selection meanwhile don't matter.
  const remove = ({ all, cards: doomed }: Deletion) => {
    // Counted outside the run, because the failure handler needs to know how many were gone before
    // it stopped.
    let deleted = 0;
    // Both outcomes end the same way: the question closes and nothing stays chosen.
    const end = () => {
      setDeletion(undefined);
      setSelected([]);
    };
    void run(
      async () => {
        if (all) await untilAnswered((id) => repository.deleteAllTopCards(groupNo, id));
        else {
          // One after another, and the first failure stops the rest. If the second of three fails,
          // one is gone, and the message says 已删除1张 with the reason for the remainder.
          for (const { card_id, version } of doomed) {
            await untilAnswered((id) => repository.deleteTopCard(groupNo, card_id, version, id));
            deleted += 1;
          }
        }
        // Waited for, so the dialog stays busy until the list is current. The result isn't looked
        // at: the deletion is reported as done even if the list couldn't be read.
        await load();
      },
      () => {
        end();
        onChanged();
        toast.success(all ? '全部置顶卡已删除' : `已删除${deleted}张置顶卡`);
      },
      (failure) => {
        end();
        const text = hallRequestErrorText(failure);
        // Some cards are gone in spite of the failure, so the caller has to hear of it. When none
        // is known to be gone, only the error is shown.
        if (deleted) {
          onChanged();
          toast.warning(`已删除${deleted}张，剩余删除失败：${text}`);
        } else toast.error(text);
        // The list is read again if it is known to have changed, or if it is open whether the
        // server carried out the request. After a plain refusal it still holds.
        if (deleted || HallApiError.from(failure).isOutcomeOpen) void load();
      },
    );
  };

  // Stands after all hooks, since they must run in the same order at each render. The state here
  // outlives the form, so closing it without giving cards brings back the list with the same view.
  if (granting) {
    return (
      <GrantForm
        groupNo={groupNo}
        repository={repository}
        types={types}
        reload={load}
        onGranted={() => {
          // The list has been read by now: the form calls this only after its reload succeeded.
          setGranting(false);
          // What was given is there to be seen.
          setView(everything);
          onChanged();
        }}
        onClose={() => setGranting(false)}
      />
    );
  }
  // A deletion counts as all when the chosen cards are as many as the loaded ones, so choosing 5
  // of 5 asks about all and 4 of 5 doesn't. The footer with the add button gives way while
  // managing, when the list shows its own.
  return (
    <HallModal
      className="zr-hall-top-card-settings"
      title="置顶卡设置"
      busy={busy || !!deletion}
      onClose={onClose}
      extra={
        <Button
          type="link"
          size="small"
          disabled={busy}
          onClick={() => {
            setManaging(!managing);
            // Cleared in both directions, so no choice remains once its marks are hidden, and
            // managing begins with none.
            setSelected([]);
          }}
        >
          {managing ? '退出管理' : '管理'}
        </Button>
      }
      footer={
        managing ? undefined : (
          <Button
            type="primary"
            icon={<Icon name="plus" size={16} />}
            disabled={busy}
            onClick={() => setGranting(true)}
          >
            添加置顶卡
          </Button>
        )
      }
    >
      {cards ? (
        <OwnerList
          {...{ groupNo, groups, types, busy, managing, selected, view }}
          onView={(change) => setView({ ...view, ...change })}
          onSelect={setSelected}
          canDelete={chosenCards.length > 0}
          onDelete={() => setDeletion({ all: chosenCards.length === cards.length, cards: chosenCards })}
        />
      ) : reading.error ? (
        <Failed message={reading.error} onRetry={() => void load()} />
      ) : (
        <Loading />
      )}
      <ConfirmDialog
        open={!!deletion}
        danger
        icon="shield"
        title="温馨提示"
        okText={busy ? '删除中…' : '确认'}
        busy={busy}
        onOk={() => deletion && remove(deletion)}
        onCancel={() => setDeletion(undefined)}
      >
        {deletion?.all ? '您确认要删除全部置顶卡吗？' : '您确认要删除置顶卡吗？'}
      </ConfirmDialog>
    </HallModal>
  );
}

interface OwnerListProps {
  groupNo: string;
  groups: HallTopCardGroup[];
  types: HallTopCardType[];
  busy: boolean;
  view: ListView;
  /**
   * Gets only what changes; the caller merges it into the rest of the view.
   */
  onView: (change: Partial<ListView>) => void;
  managing: boolean;
  /** The keys of the chosen groups; a filter that hides some leaves them chosen. */
  selected: string[];
  onSelect: (keys: string[]) => void;
  /**
   * Depends on the cards behind the selection, not on the number of keys.
   */
  canDelete: boolean;
  onDelete: () => void;
}

/**
 * Filters the groups, gathers them under their owners and draws them. It keeps no state, so what
 * is shown follows from the props alone.
 */
function OwnerList(props: OwnerListProps) {
  const { groupNo, groups, types, busy, managing, selected, onSelect, canDelete, onDelete } = props;
  const { view, onView } = props;
  const { keyword, closed } = view;

  const names = new Map(types.map(({ type_id, name }) => [type_id, name]));
  // Adds types that can't be given any more but still have cards. For a type in both lists the
  // name on the cards wins, while its place in the order stays.
  for (const { topTypeID, topTypeName } of groups) names.set(topTypeID, topTypeName);
  // A type that is gone, with its last card, filters nothing.
  const type = names.has(view.type) ? view.type : '';
  // Trimmed and in lower case, like the text it is compared with. An empty search is part of every
  // text and so matches all.
  const wanted = keyword.trim().toLowerCase();
  // Name and uid are searched as one text, so either finds the owner.
  const seen = groups.filter(
    ({ topTypeID, displayName, ownerUID }) =>
      (!type || topTypeID === type) && `${displayName} ${ownerUID}`.toLowerCase().includes(wanted),
  );
  // The map leaves one entry for each uid, so two owners with the same name stay apart. The uid in
  // the compared text then settles their order.
  const owners = [...new Map(seen.map(({ ownerUID, displayName }) => [ownerUID, displayName]))].sort(
    ([uidA, a], [uidB, b]) => compareZhText(`${a}:${uidA}`, `${b}:${uidB}`),
  );
  const keys = seen.map(({ key }) => key);
  // An empty list would pass the check for every key, hence the test of its length.
  const allChosen = keys.length > 0 && keys.every((key) => selected.includes(key));
  // Chosen groups that the filter hides, which 全选 must neither add nor drop. With a and b chosen
  // and b and c shown, a press gives a, b, c, and the next one leaves a.
  const others = selected.filter((key) => !keys.includes(key));
  // Returns a new list without the entry if it was there, else with it at the end. Serves both the
  // chosen groups and the folded owners.
  const toggle = (list: string[], one: string) =>
    list.includes(one) ? list.filter((other) => other !== one) : [...list, one];

  return (
    <div className="zr-hall-modal-list">
      <div className="zr-hall-top-card-search">
        <HallSearchField
          value={keyword}
          label="搜索置顶卡主播"
          placeholder="搜索主播"
          disabled={busy}
          onChange={(keyword) => onView({ keyword })}
        />
        <HallTopCardTypeFilter
          menuID={filterMenuID('managed-top-card', groupNo)}
          ariaLabel="筛选置顶卡类型"
          disabled={busy}
          value={type}
          options={[...names].map(([typeID, name]) => ({ typeID, name }))}
          onChange={(type) => onView({ type })}
        />
      </div>
      {owners.length === 0 && <Empty text={groups.length ? '没有匹配的置顶卡' : '暂无置顶卡'} />}
      {owners.map(([uid, name]) => {
        // A search unfolds every owner it finds, so no match is hidden. The folded ones are
        // remembered and fold again once the search is emptied.
        const open = !!wanted || !closed.includes(uid);
        return (
          <section key={uid} className="zr-hall-top-card-owner">
            <button
              type="button"
              aria-label={`${open ? '收起' : '展开'}${name}的置顶卡`}
              aria-expanded={open}
              disabled={busy}
              onClick={() => onView({ closed: toggle(closed, uid) })}
            >
              <ZRAvatar channel={new Channel(uid, ChannelTypePerson)} />
              <strong>{name}</strong>
              <Icon name={open ? 'up' : 'down'} size={14} />
            </button>
            {open &&
              seen
                .filter(({ ownerUID }) => ownerUID === uid)
                .map((group) => {
                  // The mark stands for all cards in the group, however many it shows.
                  const chosen = selected.includes(group.key);
                  const expiry = topCardExpiryText(group.expiresAt);
                  const count = group.cards.length;
                  return (
                    <div key={group.key} className="zr-hall-top-card-owned">
                      {managing && (
                        <button
                          type="button"
                          className={chosen ? 'zr-hall-picker-mark is-checked' : 'zr-hall-picker-mark'}
                          aria-label={`${chosen ? '取消选择' : '选择'}${name}的${group.topTypeName}`}
                          aria-pressed={chosen}
                          disabled={busy}
                          onClick={() => onSelect(toggle(selected, group.key))}
                        >
                          {chosen && <Icon name="check" size={12} />}
                        </button>
                      )}
                      {/* biome-ignore lint/a11y/useSemanticElements: one card, read as a whole */}
                      <div role="group" aria-label={`${name}的${group.topTypeName}，${count}张，${expiry}`}>
                        <HallTopCardFace topTypeName={group.topTypeName} count={count} expiry={expiry} />
                      </div>
                    </div>
                  );
                })}
          </section>
        );
      })}
      {managing && (
        <footer className="zr-hall-top-card-manage">
          <Button disabled={busy} onClick={() => onSelect(allChosen ? others : [...others, ...keys])}>
            全选
          </Button>
          <Button danger disabled={busy || !canDelete} onClick={onDelete}>
            删除
          </Button>
        </footer>
      )}
    </div>
  );
}
