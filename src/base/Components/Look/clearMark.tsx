import { Icon } from './Icon';

/** For the kit's fields: `allowClear={clearMark}`. */
export const clearMark = { clearIcon: <Icon name="close" size={14} /> };
