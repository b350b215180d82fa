/*
 * Fills the right pane until a hall can be shown, and says whether the list failed, is still
 * loading or is empty. It only reads the shared `hallList`; the loading is started by an event
 * that the sidebar hears. Retry and the menu use that same event.
 */
import { PageFrame } from '../../base/Components/Layout/PageFrame';
import { Icon } from '../../base/Components/Look/Icon';
import { Failed, Loading } from '../../base/Components/Look/States';
import { useModel } from '../../base/Service/useModel';
import { ZRApp } from '../../base/Service/ZRApp';
import { hallList } from './HallListVM';
import { HALL_DATA_CENTER_ACTIVATE_EVENT } from './source';
import './dataCenterEmptyView.css';

export const DataCenterMenuIcon = () => <Icon name="data" className="zr-hall-data-center-menu-icon" />;

const openAgain = () => ZRApp.mittBus.emit(HALL_DATA_CENTER_ACTIVATE_EVENT);

/** In the place of a hall: why there is none yet. */
export function DataCenterEmptyView() {
  const { loading, error, halls } = useModel(hallList, ({ read, halls }) => ({
    loading: read.loading,
    error: read.error,
    halls,
  }));
  // An error comes first. Halls that are undefined or not empty both count as loading, since a
  // list with entries is about to be replaced by the view of a hall.
  return (
    <PageFrame title="数据汇总">
      <div className="zr-hall-data-center-none">
        {error ? (
          <Failed message={error} onRetry={openAgain} />
        ) : loading || halls?.length !== 0 ? (
          <Loading text="正在加载厅列表…" />
        ) : (
          <>
            <DataCenterMenuIcon />
            <strong>没有已开启 Hall 的群聊</strong>
            <p>统计数据来自真实麦序、报备和任务记录</p>
          </>
        )}
      </div>
    </PageFrame>
  );
}

/** The menu has been pressed. */
export function openDataCenter(): void {
  // Placed before the event: with a finance source set, the sidebar replaces the pane at once, and
  // this view would cover it if it came second.
  ZRApp.routeRight.replaceToRoot(<DataCenterEmptyView />);
  openAgain();
}
