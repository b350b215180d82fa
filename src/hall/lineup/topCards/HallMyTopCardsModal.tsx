/*
 * Shows the user's own top cards, stacked in groups, and uses one after a confirmation. Pressing a
 * group puts its first usable card in question; confirming sends that card with its version, and
 * the list is then read again. The request in progress is remembered, so a card whose use failed
 * without a clear answer can be tried again as the same request. A conflict means that the list is
 * out of date, which drops that request and refreshes the cards.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { ConfirmDialog } from '../../../base/Components/Look/ConfirmDialog';
import { Empty, Failed, Loading } from '../../../base/Components/Look/States';
import { toast } from '../../../base/Components/Look/toast';
import { useReading } from '../../../base/Service/useReading';
import { useBusy } from '../../../base/Utils/useBusy';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText, hallWriteErrorText } from '../../core/api/HallApiError';
import type { HallTopCard } from '../../core/records/runtime';
import { attemptFor, type HallRequestAttempt } from '../../core/requestIds';
import { isUsableTopCard } from '../../core/runtime/topCards';
import { untilAnswered } from '../../core/untilAnswered';
import { HallModal } from '../../core/views/HallModal';
import { groupTopCards, type HallTopCardGroup, loadAllTopCardPages, topCardExpiryText } from './cardGroups';
import { HallTopCardFace } from './HallTopCardFace';
import { filterMenuID, HallTopCardTypeFilter } from './HallTopCardTypeFilter';

interface HallMyTopCardsModalProps {
  visible: boolean;
  groupNo: string;
  repository: HallApiClient;
  /** A card was used. */
  onChanged: () => void;
  onClose: () => void;
}

/** The user's own top cards in a group. Each opening starts afresh. */
export function HallMyTopCardsModal({ visible, ...props }: HallMyTopCardsModalProps) {
  // Hidden means unmounted, and the key remounts it for another group. Cards, filter and
  // remembered request therefore never pass from one group to the next.
  return visible && <MyTopCards key={props.groupNo} {...props} />;
}

/**
 * Why a card can't be used, by the reason that comes with it. These go before the plain statuses
 * below.
 */
const reasons: Record<string, string> = {
  top_card_type_disabled: '该置顶卡类型已停用',
  top_card_type_deleted: '该置顶卡类型已删除',
  top_card_type_unavailable: '置顶卡类型数据缺失',
  card_expired: '已过期',
  card_used: '已使用',
  card_revoked: '已撤销',
};
/**
 * Used when a card has no reason or one not listed above.
 */
const statuses: Record<string, string> = {
  available: '可使用',
  used: '已使用',
  expired: '已过期',
  revoked: '已撤销',
};

function MyTopCards({ groupNo, repository, onChanged, onClose }: Omit<HallMyTopCardsModalProps, 'visible'>) {
  const [cards, setCards] = useState<HallTopCard[]>([]);
  const [type, setType] = useState('');
  // The card in question. The confirmation is open exactly while this is set.
  const [asked, setAsked] = useState<HallTopCard>();
  // The card sent last. It isn't cleared afterwards, so it means something only together with
  // busy.
  const [used, setUsed] = useState('');
  const [busy, run] = useBusy();
  const attempt = useRef<HallRequestAttempt>(undefined);
  const reading = useReading();

  // Reads the cards page by page, up to 100 at a time. Opening and retrying use 'run'; after a
  // card was used or refused it is 'refresh'.
  const load = useCallback(
    (how: 'run' | 'refresh') =>
      reading[how](
        () =>
          loadAllTopCardPages(
            (cursor) => repository.getMyTopCards(groupNo, { cursor, limit: 100 }),
            () => true,
          ),
        setCards,
        hallRequestErrorText,
      ),
    [reading, repository, groupNo],
  );
  useEffect(() => void load('run'), [load]);

  const use = (card: HallTopCard) => {
    // Cleared first, so the question closes even when the card turns out to be unusable.
    setAsked(undefined);
    // It may have expired while the question was open.
    if (!isUsableTopCard(card)) return;
    const { card_id, version } = card;
    // The version is part of the key: a card that was read again with a new version makes a new
    // request, while the same card pressed twice continues the old one.
    const sent = attemptFor(attempt.current, `${card_id}:${version}`);
    attempt.current = sent;
    // Marks the group that shows 使用中… while the request runs.
    setUsed(card_id);
    void run(
      () =>
        untilAnswered(
          // biome-ignore lint/correctness/useHookAtTopLevel: a request, not a hook
          (requestId) => repository.useTopCard(groupNo, card_id, version, requestId),
          sent.requestId,
        ),
      () => {
        // This use is settled, so nothing later may continue it.
        attempt.current = undefined;
        onChanged();
        toast.success('置顶卡已使用，麦序已更新');
        // Not waited for, so the run ends without it.
        void load('refresh');
      },
      (failure) => {
        const { status, details, msg } = HallApiError.from(failure);
        // Other failures, such as a lost connection, leave the list alone and keep the attempt:
        // pressing the same card again repeats that request and doesn't use a second card.
        if (status !== 409 && details?.reason !== 'top_card_type_unavailable') {
          toast.error(hallWriteErrorText(failure, '置顶卡使用失败，请稍后重试'));
          return;
        }
        // The card as shown can't be used any more, so its request isn't continued.
        attempt.current = undefined;
        toast.warning(msg || '置顶卡状态已变化，已刷新');
        void load('refresh');
      },
    );
  };

  const groups = groupTopCards(cards, false);
  // Taken from the cards at hand, one entry for each type, so the filter offers only types the
  // user has.
  const types = new Map(groups.map(({ topTypeID, topTypeName }) => [topTypeID, topTypeName]));
  // An empty type lets all groups through. When the last card of the chosen type is gone, the
  // filter stays and the text below the list says so.
  const seen = groups.filter(({ topTypeID }) => !type || topTypeID === type);
  // Blocks every card and the filter from the moment a card is in question until its request has
  // ended, so two uses can't overlap.
  const waits = busy || !!asked;
  return (
    <HallModal title="我的置顶卡" busy={waits} onClose={onClose}>
      {reading.loading ? (
        <Loading />
      ) : reading.error ? (
        <Failed message={reading.error} retryText="重新加载" onRetry={() => void load('run')} />
      ) : groups.length === 0 ? (
        <Empty text="当前没有可用置顶卡" />
      ) : (
        <div className="zr-hall-top-card-list">
          <HallTopCardTypeFilter
            menuID={filterMenuID('my-top-card', groupNo)}
            ariaLabel="筛选我的置顶卡类型"
            wide
            disabled={waits}
            value={type}
            options={[...types].map(([typeID, name]) => ({ typeID, name }))}
            onChange={setType}
          />
          {seen.map((group) => (
            <CardButton
              key={group.key}
              group={group}
              busy={busy && group.cards.some(({ card_id }) => card_id === used)}
              disabled={waits}
              onUse={setAsked}
            />
          ))}
          {seen.length === 0 && <p>当前筛选下没有置顶卡</p>}
        </div>
      )}
      <ConfirmDialog
        open={!!asked}
        icon="shield"
        title="温馨提示"
        okText="确认"
        onOk={() => asked && use(asked)}
        onCancel={() => setAsked(undefined)}
      >
        您确认要使用置顶卡吗？
      </ConfirmDialog>
    </HallModal>
  );
}

interface CardButtonProps {
  group: HallTopCardGroup;
  /**
   * True only for the group whose card is being used, while disabled applies to all groups.
   */
  busy: boolean;
  disabled: boolean;
  onUse: (card: HallTopCard) => void;
}

/**
 * One group as a button: it shows how many cards there are and hands over a single one.
 */
function CardButton({ group, busy, disabled, onUse }: CardButtonProps) {
  const { topTypeName, cards, expiresAt } = group;
  // Not simply the first card: one that can't be used may stand before one that can.
  const usable = cards.find(isUsableTopCard);
  // The first card speaks for the group's state, so a group must hold at least one.
  const { unavailable_reason: reason = '', status } = cards[0];
  // A card with the status available but the reason top_card_type_disabled reads 该置顶卡类型已停用, not
  // 可使用.
  const label = reasons[reason] ?? statuses[status];
  const expiry = topCardExpiryText(expiresAt);
  return (
    <button
      type="button"
      className="zr-hall-top-card"
      aria-label={`使用${topTypeName}，剩余${cards.length}张，${expiry}`}
      title={usable ? '使用一张置顶卡' : label}
      data-usable={!!usable}
      disabled={!usable || disabled}
      onClick={() => usable && onUse(usable)}
    >
      <HallTopCardFace topTypeName={topTypeName} count={cards.length} expiry={expiry} statusLabel={label} />
      {busy && <em>使用中…</em>}
    </button>
  );
}
