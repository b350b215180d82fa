/*
 * Listens on the window for a batch event and opens the dialog that fits its action. Duplicate
 * targets are dropped first, and an empty list gives a toast instead of a dialog. Signing up and
 * reporting share one dialog, leaving has its own, and both are imported dynamically.
 */
import { useEffect, useRef, useState } from 'react';
import { lateView } from '../../base/Components/Look/lateView';
import { toast } from '../../base/Components/Look/toast';
import { HALL_BATCH_ACTION_EVENT, type HallBatchAction } from '../../base/Hall/HallEvents';
import type { HallApiClient } from '../core/api/HallApiClient';
import { type BatchTarget, dedupeBatchTargets } from './batch';

const BatchSendModal = lateView(
  () => import('./BatchQueueReportModal').then(({ BatchQueueReportModal }) => BatchQueueReportModal),
  null,
);
const AwayModal = lateView(
  () => import('./BatchAwayModal').then(({ BatchAwayModal }) => BatchAwayModal),
  null,
);

interface Opened {
  action: HallBatchAction['action'];
  targets: BatchTarget[];
  /** Another one for each opening. */
  key: number;
}

/**
 * Typed as plain strings so that includes() accepts whatever action an event brings.
 */
const actions: string[] = ['batch-queue', 'batch-away', 'batch-report'] satisfies HallBatchAction['action'][];

/** Opens what acts on many halls at once. */
export function HallBatchActionLayer({ repository }: { repository?: HallApiClient }) {
  const [opened, setOpened] = useState<Opened>();
  const latest = useRef(opened);
  // The effect runs once, and its listener would keep seeing the first value of opened; the ref
  // gives it the current one.
  latest.current = opened;
  useEffect(() => {
    let count = 0;
    const heard = (event: Event) => {
      const { action, targets } = (event as CustomEvent<HallBatchAction | null>).detail ?? {};
      // Leaving has begun everywhere already.
      if (!action || !actions.includes(action) || latest.current?.action === 'batch-away') return;
      const found = dedupeBatchTargets(targets);
      // A new key makes React mount a fresh dialog, so a second event for the same action starts
      // over with its own targets.
      count += 1;
      if (found.length) setOpened({ action, targets: found, key: count });
      else toast.warning('暂无排档收藏群聊');
    };
    window.addEventListener(HALL_BATCH_ACTION_EVENT, heard);
    return () => window.removeEventListener(HALL_BATCH_ACTION_EVENT, heard);
  }, []);

  if (!opened) return null;
  const { action, targets, key } = opened;
  const props = { targets, repository, onClose: () => setOpened(undefined) };
  if (action === 'batch-away') return <AwayModal key={key} {...props} />;
  return <BatchSendModal key={key} action={action} {...props} />;
}
