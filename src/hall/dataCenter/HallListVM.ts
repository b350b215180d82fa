import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import { HallApiClient } from '../core/api/HallApiClient';
import { hallRequestErrorText } from '../core/api/HallApiError';
import type { DataCenterGroup, DataScope } from '../core/records/dataCenter';

const LIMIT = 30;

/** Which hall the data centre opens. */
export class HallListVM extends ProviderListener {
  /** Nothing before the first answer. */
  halls?: DataCenterGroup[];
  readonly read = new LatestRead(() => this.notifyListener());
  private chosen?: { hall: DataCenterGroup; scope: DataScope };

  /** `open` gets the hall that was shown last, else the first. */
  load(open: (hall: DataCenterGroup, scope: DataScope) => void): void {
    const ask = () =>
      new HallApiClient().listDataCenterGroups({
        scope: 'mine',
        keyword: '',
        hallEnabled: true,
        limit: LIMIT,
      });
    void this.read.run(
      ask,
      ({ items, next_cursor: next }) => {
        this.halls = items;
        const { hall: last, scope = 'mine' } = this.chosen ?? {};
        // It may stand on a later page.
        const hall = items.find(({ group_no }) => group_no === last?.group_no) ?? (next ? last : undefined);
        const shown = hall ?? items[0];
        if (shown) open(shown, hall?.permissions?.allowed_scopes.includes(scope) ? scope : 'mine');
      },
      hallRequestErrorText,
    );
  }

  /** What the page shows now, to come back to. */
  choose(hall: DataCenterGroup, scope: DataScope): void {
    this.chosen = { hall, scope };
  }
}

/** One for the menu, its page and the page's place. */
export const hallList = new HallListVM();
