/*
 * Shows whether task values are set and, when pressed, pushes their editor as a page of its own.
 * The editor and the route share the ref `canLeave`: the editor puts its check there, and the
 * route asks it before going back. A second ref follows this row's properties, so the open page
 * saves through the current callback and can fetch the current version.
 */
import { useEffect, useRef } from 'react';
import { type RouteContext, RouteContextConfig } from '../../../base/Service/Route';
import type { Version } from '../../core/records/common';
import type { HallSettingsOptions } from '../../core/records/settings';
import { HallNavigationRow } from '../kit/rows';
import { HallTaskValueListEditor } from './HallTaskValueListEditor';
import { type TaskAssignment, taskAssignmentText } from './taskAssignment';

export interface HallTaskValueListEntryProps {
  context: RouteContext;
  value: TaskAssignment;
  options: HallSettingsOptions;
  editable: boolean;
  loading: boolean;
  concurrencyToken: Version;
  onSave: (list: TaskAssignment, token: Version) => Promise<unknown>;
}

/** Leads to the list of task values. */
export function HallTaskValueListEntry(props: HallTaskValueListEntryProps) {
  const { context, value, options, editable, loading, concurrencyToken } = props;
  // Allows leaving until the editor's effect has put its own check here.
  const canLeave = useRef(() => true);
  // The page that is pushed keeps the properties of its first drawing; these it asks for when it saves.
  const latest = useRef(props);
  // Has no dependency list on purpose: it must run after every drawing to keep the ref current.
  useEffect(() => {
    latest.current = props;
  });
  const open = () => {
    context.push(
      <HallTaskValueListEditor
        initialText={taskAssignmentText(value)}
        initialToken={concurrencyToken}
        options={options}
        editable={editable}
        externalLoading={loading}
        getToken={() => latest.current.concurrencyToken}
        canLeave={canLeave}
        onLeave={() => context.pop()}
        onSave={(list, token) => latest.current.onSave(list, token)}
      />,
      new RouteContextConfig({ title: '任务设置', canPop: () => canLeave.current(), asksToLeave: true }),
    );
  };
  return (
    <HallNavigationRow
      title="任务分值配置"
      value={value.items.length ? '已设置' : '未设置'}
      disabled={!editable || loading}
      onClick={open}
    />
  );
}
