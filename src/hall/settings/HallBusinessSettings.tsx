/*
 * Shows three accordions of hall settings, for the queue, the top cards and the statistic types,
 * all fed from one settings store. What may be edited follows from the permissions together with
 * whether the section is free at the moment. Changes go back to the store along with a version
 * that the section hands over. The queue section can also push a page that copies rules from
 * another group, which can't be left while it is saving.
 */
import { useRef } from 'react';
import { type RouteContext, RouteContextConfig } from '../../base/Service/Route';
import type { ChannelSettingRouteData } from '../../base/Service/RouteData';
import { hallErrorText } from '../core/api/HallApiError';
import type { HallSettingsScope } from '../core/stores/HallSettingsStore';
import { useHallAccordionState } from '../core/stores/useHallAccordionState';
import { useHallSettingsStore } from '../core/stores/useHallSettingsStore';
import { HallAccordion } from './kit/HallAccordion';
import { resolveHallSettingsPermissions, usableOptions } from './kit/rules';
import { COPY_REFUSED, hallCopyQueueAccess } from './queue/copyAccess';
import { HallCopyQueuePage } from './queue/HallCopyQueuePage';
import { HallQueueRulesPage } from './queue/HallQueueRulesPage';
import { HallStatisticTypeSettings } from './reports/HallStatisticTypeSettings';
import { HallTopCardSection } from './topCards/HallTopCardSection';
import './hallBusinessSettings.css';

/** The second half of a hall's settings: lineup, top cards, reports. Nothing while the lineup mode is off. */
export function HallBusinessSettings({ context }: { context: RouteContext }) {
  const groupNo = context.routeData<ChannelSettingRouteData>().channel.channelID;
  const { store, state } = useHallSettingsStore(groupNo, false);
  const { expanded, toggle } = useHallAccordionState(groupNo);
  // A ref, because the route's `canPop` is called after this render and has to see the current
  // value; a state variable would stay as it was when the page was pushed.
  const copying = useRef(false);
  const { settings, publicSetting, savingKeys, error, errorScope } = state;
  const options = usableOptions(state);
  // This return has to stay below the hooks, since React needs the same hooks to run in each
  // render.
  if (!settings?.queue_mode.enabled || !options) return null;

  // Compared with true so that a public setting or permissions not loaded yet count as a refusal.
  const publicEditable = publicSetting?.permissions?.can_edit_public_setting === true;
  const can = resolveHallSettingsPermissions(settings.permissions, options, publicEditable);
  // Keys are matched by their beginning, so 'top-' also covers the keys that start with
  // 'top-type:', but not the other way round.
  const saves = (prefix: string) => savingKeys.some((key) => key.startsWith(prefix));
  // Derives the accordion's props and the `isFree` flag of one section. `writes` is the prefix
  // that shows it as saving, `typeWrites` the one that also locks it.
  const section = (
    id: HallSettingsScope & ('queue' | 'top-card' | 'report'),
    title: string,
    writes: string,
    typeWrites?: string,
  ) => {
    // An error appears only in the section it belongs to; the other accordions get undefined.
    const failure = errorScope === id ? hallErrorText(error) : undefined;
    const accordion = {
      id,
      title,
      open: expanded[id],
      saving: saves(writes),
      error: failure,
      onToggle: toggle,
    };
    // Writes wait for each other: a section that closed meanwhile would take the focus from whoever goes on typing.
    // Only types close it: one that is opened while it is saved would be edited, and refused, as it was before.
    const isFree = !store.isRateLimited(id) && !(typeWrites && saves(typeWrites));
    return { accordion, isFree };
  };
  // Without a prefix for types, only the rate limit can make the queue unfree; its own writes
  // merely show as saving.
  const queue = section('queue', '麦序基本设置', 'queue');
  const topCard = section('top-card', '置顶卡设置', 'top-', 'top-type:');
  // Both prefixes are the same here, so a write that shows this section as saving also locks it.
  const report = section('report', '报备统计设置', 'statistic:', 'statistic:');

  // The page gets the store itself, as its element is created once at the push and isn't rendered
  // anew with this component's state.
  const openCopy = () =>
    context.push(
      <HallCopyQueuePage
        targetStore={store}
        targetGroupNo={groupNo}
        onComplete={() => context.pop()}
        onSavingChange={(saving) => {
          // The page reports its saving here, and `canPop` reads it, so a copy under way holds the
          // page open.
          copying.current = saving;
        }}
        onCopy={async (sourceGroupNo, sourceVersion, ruleGroups) => {
          // Access is judged anew from the store at the moment of copying. The state of this
          // render may be old by then, as the other page has been open in between.
          const { editable, targetVersion } = hallCopyQueueAccess(
            store.getState(),
            store.isRateLimited('queue'),
          );
          // Since the callback is async, this reaches the page as a rejected promise. Past this
          // line `targetVersion` is certain to be there, and the copy is made against the version
          // just read.
          if (!editable || !targetVersion) throw new Error(COPY_REFUSED);
          return store.copyQueue(sourceGroupNo, sourceVersion, ruleGroups, targetVersion);
        }}
      />,
      new RouteContextConfig({ title: '厅列表', canPop: () => !copying.current }),
    );

  return (
    <div className="zr-section-free zr-hall-business-settings">
      <HallAccordion {...queue.accordion}>
        <HallQueueRulesPage
          context={context}
          value={settings.queue}
          options={options}
          editable={can.queue && queue.isFree}
          canCopy={can.copyQueue && queue.isFree}
          onUpdate={(changes, version) => store.updateQueue(changes, version)}
          onOpenCopy={openCopy}
        />
      </HallAccordion>
      <HallAccordion {...topCard.accordion}>
        <HallTopCardSection
          key={groupNo}
          groupNo={groupNo}
          value={settings.top_card}
          taskAssignment={settings.queue.publish_insert.task_assignment}
          options={options}
          editable={can.topCard && topCard.isFree}
          canManageTypes={can.topCardTypes}
          onUpdate={(changes, version) => store.updateTopCard(changes, version)}
          onCreateType={(fields, version) => store.createTopType(fields, version)}
          onUpdateType={(...write) => store.updateTopType(...write)}
          onDeleteType={(...write) => store.deleteTopType(...write)}
        />
      </HallAccordion>
      <HallAccordion {...report.accordion}>
        <HallStatisticTypeSettings
          value={settings.report}
          options={options}
          editable={can.report && report.isFree}
          canManageTypes={can.statisticTypes}
          onCreate={(fields, version) => store.createStatistic(fields, version)}
          onUpdate={(...write) => store.updateStatistic(...write)}
          onDelete={(...write) => store.deleteStatistic(...write)}
        />
      </HallAccordion>
    </div>
  );
}
