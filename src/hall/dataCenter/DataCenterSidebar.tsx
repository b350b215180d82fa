import { startTransition, useEffect, useRef } from 'react';
import { lateView } from '../../base/Components/Look/lateView';
import { ZRApp } from '../../base/Service/ZRApp';
import { hallList } from './HallListVM';
import { HALL_DATA_CENTER_ACTIVATE_EVENT, peekDataCenterSource } from './source';

const FinanceSourceView = lateView(() =>
  import('./FinanceSourceView').then(({ FinanceSourceView }) => FinanceSourceView),
);
const DataCenterHallView = lateView(() =>
  import('./view/DataCenterHallView').then(({ DataCenterHallView }) => DataCenterHallView),
);

/** Fills the right pane. The page itself has no width: halls are chosen in the view of a hall. */
export function DataCenterSidebar() {
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    let opened = 0;
    const open = async () => {
      const source = peekDataCenterSource();
      if (source) {
        ZRApp.routeRight.replaceToRoot(<FinanceSourceView key={JSON.stringify(source)} source={source} />);
        return;
      }
      // Not there yet, the view would be drawn in one go. If it fails, the view asks again, and says so.
      await DataCenterHallView.load().catch(() => {});
      hallList.load((hall, scope) => {
        // Whoever has gone on to another menu keeps what is open there.
        if (!place.current || place.current.closest('[hidden]') || peekDataCenterSource()) return;
        opened += 1;
        const view = <DataCenterHallView key={opened} group={hall} scope={scope} />;
        // Piece by piece: drawn in one go, it would hold up whatever is pressed meanwhile.
        startTransition(() => ZRApp.routeRight.replaceToRoot(view));
      });
    };
    void open();
    ZRApp.mittBus.on(HALL_DATA_CENTER_ACTIVATE_EVENT, open);
    return () => ZRApp.mittBus.off(HALL_DATA_CENTER_ACTIVATE_EVENT, open);
  }, []);
  return <div ref={place} />;
}
