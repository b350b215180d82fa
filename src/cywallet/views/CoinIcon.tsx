import { Icon } from '../../base/Components/Look/Icon';

/** Stands before every number of coins. */
export function CoinIcon({ size = 18 }: { size?: number }) {
  return <Icon name="coin-solid" size={size} />;
}
