import { Provider } from '../../../base/Service/Provider';
import { useHallCycleRuntimeContext, useHallRuntimeOverview } from '../../core/stores/useHallRuntime';
import { LineupPanel } from './LineupPanel';
import { LineupVM } from './LineupVM';

/** Who speaks when: the live lineup of a group, over its chat. Groups without a hall have none. */
export function HallMicLineupPanel({ groupNo }: { groupNo: string }) {
  return <LiveLineup key={groupNo} groupNo={groupNo} />;
}

function LiveLineup({ groupNo }: { groupNo: string }) {
  const { store: overviews, state } = useHallRuntimeOverview(groupNo);
  const enabled = state.overview?.hall_enabled === true;
  const { store: contexts } = useHallCycleRuntimeContext(groupNo, enabled);
  if (!enabled) return null;
  return (
    <Provider
      create={() => new LineupVM(groupNo, overviews, contexts)}
      render={(vm) => <LineupPanel vm={vm} />}
    />
  );
}
