import { formatBeijingSeconds } from '../../base/Utils/beijingTime';

/** "2025/10/24 21:00:02", in Beijing. */
export const instantText = (instant: string) => formatBeijingSeconds(instant).replaceAll('-', '/');

/** "2025/10/24 21:00" */
export const minuteText = (instant: string) => instantText(instant).slice(0, -3);
