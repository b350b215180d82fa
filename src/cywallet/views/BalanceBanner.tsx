/*
 * Shows the coin balance in front of a drawn skyline with its reflection in the water. The bar
 * heights are worked out once, when the module loads, and the balance text is split so that its
 * decimals can be set smaller.
 */
import { islandBars } from '../../base/Components/Look/islandBars';
import { CoinIcon } from './CoinIcon';
import './balanceBanner.css';

/**
 * Place and reach look like shares of the width, height a share of the tallest bar.
 */
const peaks = [
  { at: 0.62, height: 1, reach: 0.16 },
  { at: 0.3, height: 0.42, reach: 0.12 },
  { at: 0.89, height: 0.48, reach: 0.07 },
];
const WIDTH = 500;
const HORIZON = 126;
const TALLEST = 110;
const STEP = 11;
const BAR = 6;
/**
 * 500 / 11 gives 45 bars. A share of 0.5 becomes 55 high, and tiny shares are raised to 6, the
 * bar's own width, where the rounded corners make a dot.
 */
const bars = islandBars(Math.floor(WIDTH / STEP), peaks).map((share) => Math.max(BAR, share * TALLEST));

/** The balance before the island at night, in both themes. */
export function BalanceBanner({ balance = '0.00' }: { balance?: string }) {
  // Splits sign, whole part and decimals, and drops a plus and leading zeros: "-007.5" is shown as
  // -7.50. Text that doesn't fit, such as one with three decimals, is shown unchanged.
  const money = /^(-?)\+?0*(\d+)(?:\.(\d{1,2}))?$/.exec(balance.trim());
  return (
    <section className="zr-wallet-banner" aria-label="CV币余额">
      <span className="zr-wallet-island">
        <svg aria-hidden="true" width={WIDTH} height="168" viewBox={`0 0 ${WIDTH} 168`}>
          <defs>
            <linearGradient id="zr-wallet-island" x2="0" y2="1">
              <stop stopColor="#9C84EC" />
              <stop offset="1" stopColor="#6E55C4" />
            </linearGradient>
            <linearGradient id="zr-wallet-water" x2="0" y2="1">
              <stop stopColor="#8A73E0" stopOpacity=".5" />
              <stop offset="1" stopColor="#8A73E0" stopOpacity=".1" />
            </linearGradient>
          </defs>
          <circle cx="361" cy="54" r="23" fill="#F0A544" />
          {bars.map((height, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
            <g key={index} transform={`translate(${index * STEP + 2} ${HORIZON})`}>
              <rect y={-height} width={BAR} height={height} rx={BAR / 2} fill="url(#zr-wallet-island)" />
              <rect width={BAR} height={height * 0.42} rx={BAR / 2} fill="url(#zr-wallet-water)" />
            </g>
          ))}
        </svg>
      </span>
      <h2>剩余CV币</h2>
      <p>
        <CoinIcon size={34} />
        {money ? (
          <>
            {money[1]}
            {money[2]}
            <small>.{(money[3] ?? '').padEnd(2, '0')}</small>
          </>
        ) : (
          balance
        )}
      </p>
    </section>
  );
}
