/*
 * Derives from the settings store whether the queue rules may be replaced by copied ones, and
 * which version the copy would replace.
 */
import type { Version } from '../../core/records/common';
import type { HallSettingsState } from '../../core/stores/HallSettingsStore';
import { resolveHallSettingsPermissions, usableOptions } from '../kit/rules';

export const COPY_REFUSED = '当前无权引用其他厅规则，请刷新后重试';
export const COPIED_RULE_GROUPS = ['publish_insert', 'repair_queue', 'other'];

/** Whether other rules may be taken over right now, and the version of those that they replace. */
export function hallCopyQueueAccess(
  state: HallSettingsState,
  queueRateLimited: boolean,
): { editable: boolean; targetVersion: Version | undefined } {
  const { settings, savingKeys } = state;
  const { copyQueue } = resolveHallSettingsPermissions(settings?.permissions, usableOptions(state));
  const isSaving = savingKeys.some((key) => key === 'queue' || key === 'queue:copy');
  // Both a save of the queue and a copy under way block copying. While no settings are loaded,
  // `=== true` turns the missing mode into false, and the version is undefined.
  return {
    editable: settings?.queue_mode.enabled === true && copyQueue && !isSaving && !queueRateLimited,
    targetVersion: settings?.queue.version,
  };
}
