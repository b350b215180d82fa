import { beside } from '../../base/Components/Layer/beside';

/** What the buttons at the foot of the sidebar open stands to their right, the feet in line. */
export const besideSider = beside({ side: 'right', align: 'end', gap: 12 });
