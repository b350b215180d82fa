/*
 * Shows the three groups of queue rules in accordions and keeps the list of writes on their way
 * that they share. A control calls its panel's `onUpdate`, which lists the write, sends it under a
 * version, reports a failure as a toast and takes the write off the list again. From that list the
 * panels learn which control is loading and which rules to expect, so several fields can be saved
 * at the same time.
 */
import { useState } from 'react';
import { toast } from '../../../base/Components/Look/toast';
import type { RouteContext } from '../../../base/Service/Route';
import { onlyText } from '../../../base/Utils/jsonValues';
import { HallApiError } from '../../core/api/HallApiError';
import { HallErrorCode, type Version } from '../../core/records/common';
import type {
  HallQueueChanges,
  HallQueueRuleGroup,
  HallQueueSettings,
  HallSettingsOptions,
} from '../../core/records/settings';
import { saveErrorText } from '../kit/conflicts';
import { HallSubAccordion } from '../kit/HallAccordion';
import { HallNavigationRow } from '../kit/rows';
import { HallOtherRulesPanel } from './HallOtherRulesPanel';
import { HallPublishInsertRulesPanel } from './HallPublishInsertRulesPanel';
import { HallRepairRulesPanel } from './HallRepairRulesPanel';
import type { QueuePanelProps, QueueRow } from './panel';

export interface HallQueueRulesPageProps {
  context: RouteContext;
  value: HallQueueSettings;
  options: HallSettingsOptions;
  editable: boolean;
  canCopy: boolean;
  /**
   * Has to reject when storing fails, since only a rejection leads to the toast.
   */
  onUpdate: (changes: HallQueueChanges, version: Version) => Promise<unknown>;
  onOpenCopy: () => void;
}

/**
 * Ids of the accordions, not names of rule groups: `publish-insert` here, `publish_insert` there.
 */
type PanelID = 'publish-insert' | 'repair-queue' | 'other';

/** On its way; `key` names the control. */
interface Write {
  key: string;
  /**
   * Nested under the group's name, so that a panel can pick out the changes of its own group.
   */
  changes: HallQueueChanges;
}

/** The rules of a hall's lineup. Each control stores its field at once. */
export function HallQueueRulesPage(props: HallQueueRulesPageProps) {
  const { context, value, options, editable, canCopy, onUpdate, onOpenCopy } = props;
  const [open, setOpen] = useState<PanelID[]>([]);
  const [writes, setWrites] = useState<Write[]>([]);
  const toggle = (id: PanelID) =>
    setOpen(open.includes(id) ? open.filter((other) => other !== id) : [...open, id]);

  // `expected` is merged into a fresh object, so the stored rules stay untouched, and later writes
  // win. With a stored duration of 30 and a write of 20 on its way, `value` says 30 and `expected`
  // 20; if the write fails, it leaves the list and `expected` is 30 again. Writes of other groups
  // give undefined, which `Object.assign` skips.
  const panel = <Group extends HallQueueRuleGroup>(group: Group): QueuePanelProps<Group> => ({
    value,
    expected: Object.assign({}, value[group], ...writes.map(({ changes }) => changes[group])),
    options,
    editable,
    saving: (key) => writes.some((write) => write.key === key),
    // Number and text fields pass the version they hold; switches and selects fall back to the
    // version rendered last.
    onUpdate: async (row, changes, rethrow = false, version = value.version) => {
      const write = { key: row.key, changes: { [group]: changes } };
      setWrites((others) => [...others, write]);
      try {
        await onUpdate(write.changes, version);
      } catch (failure) {
        toast.error(refusalText(failure, row));
        // Without `rethrow` the promise resolves even after a failure, so callers may drop it with
        // `void`.
        if (rethrow) throw failure;
      } finally {
        // Compares the object, not the key, so that a second write of the same control stays
        // listed. The updater form keeps writes that were added during the wait.
        setWrites((all) => all.filter((other) => other !== write));
      }
    },
  });
  const accordion = (id: PanelID, title: string) => ({
    id,
    title,
    open: open.includes(id),
    onToggle: toggle,
  });

  return (
    <>
      <HallNavigationRow title="引用其他厅规则" disabled={!editable || !canCopy} onClick={onOpenCopy} />
      <HallSubAccordion {...accordion('publish-insert', '发麦&插队规则')}>
        <HallPublishInsertRulesPanel {...panel('publish_insert')} context={context} />
      </HallSubAccordion>
      <HallSubAccordion {...accordion('repair-queue', '补麦&排麦规则')}>
        <HallRepairRulesPanel {...panel('repair_queue')} />
      </HallSubAccordion>
      <HallSubAccordion {...accordion('other', '其他设置')}>
        <HallOtherRulesPanel {...panel('other')} />
      </HallSubAccordion>
    </>
  );
}

/** The service may say what exactly is wrong with a value. */
function refusalText(failure: unknown, { title, typedStays = false }: QueueRow): string {
  // Only a validation failure has its reason shown as it came; an empty reason falls through to
  // the general text.
  const { code, details } = HallApiError.from(failure);
  const reason = code === HallErrorCode.validationFailed ? onlyText(details?.reason) : '';
  return reason || saveErrorText(failure, title, typedStays);
}
