/*
 * Joins the model of thanks to its views: buttons for the pending cards, the editor while it is
 * open, and the effect while there is one. `HallThanksLayer` makes the client and the model; the
 * components below it read from the model and send each action back to it, keeping no state of
 * their own.
 */
import { useState } from 'react';
import { lengthText } from '../../../base/Messages/clockTexts';
import { Provider } from '../../../base/Service/Provider';
import { useModel } from '../../../base/Service/useModel';
import { HallThanksClient } from './HallThanksClient';
import { HallThanksEditor } from './HallThanksEditor';
import { HallThanksEffectModal } from './HallThanksEffectModal';
import posy from './posy.svg';
import { ThanksVM } from './ThanksVM';
import './thanksLayer.css';

interface HallThanksLayerProps {
  groupNo: string;
  repository?: HallThanksClient;
}

/** Thanks in a hall's chat: written by those who run it, sent by whoever is thanked, seen by everybody. */
export function HallThanksLayer({ groupNo, repository }: HallThanksLayerProps) {
  // Kept in state so that one client lasts through re-renders. A `repository` given later than the
  // first render is therefore ignored.
  const [client] = useState(() => repository ?? new HallThanksClient());
  return <Provider create={() => new ThanksVM(groupNo, client)} render={(vm) => <ThanksLayer vm={vm} />} />;
}

/**
 * `loadMembers` and `closeEffect` can be passed bare because they are arrow properties tied to the
 * model; the other methods need a wrapper to keep `this`. The key on the effect mounts it anew for
 * another record, so it decides again whether to take the focus.
 */
function ThanksLayer({ vm }: { vm: ThanksVM }) {
  const { editing, members, selected, membersReading, effect } = vm;
  return (
    <>
      <PendingCards vm={vm} />
      {editing && (
        <HallThanksEditor
          members={members}
          selected={selected}
          onToggle={(uid) => vm.toggle(uid)}
          onClear={() => vm.clearSelection()}
          loading={membersReading.loading}
          error={membersReading.error}
          onRetry={vm.loadMembers}
          onCancel={() => vm.closeEditor()}
          onSubmit={(fields) => vm.submit(fields)}
        />
      )}
      {effect && (
        <HallThanksEffectModal
          key={effect.id}
          data={effect}
          recent={vm.recent}
          clockOffset={vm.clockOffset}
          onClose={vm.closeEffect}
        />
      )}
    </>
  );
}

/**
 * While one card is being sent all are locked, as the model sends only one at a time. The time
 * left follows the service's clock and is rounded up: 59.2 seconds are shown as the text for 60.
 */
function PendingCards({ vm }: { vm: ThanksVM }) {
  const activating = useModel(vm, ({ activating }) => activating);
  if (!vm.pending.length) return null;
  return (
    <div className="zr-hall-thanks-pending">
      {vm.pending.map((card) => (
        <button
          key={card.id}
          type="button"
          aria-label={`一键感谢${card.title}`}
          title={`感谢主播${card.target_name}；点击发送到群聊`}
          disabled={!!activating}
          onClick={() => void vm.activate(card)}
        >
          <img src={posy} alt="" />
          <span>
            <strong>一键感谢</strong>
            <small>{card.title}</small>
          </span>
          <time>
            {card.id === activating
              ? '发送中'
              : lengthText(Math.ceil((Date.parse(card.expires_at) - vm.now) / 1000))}
          </time>
        </button>
      ))}
    </div>
  );
}
