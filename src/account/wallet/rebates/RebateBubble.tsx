import type { CSSProperties } from 'react';
import { formatCount, formatYuan } from '../currency';
import { formatUnixTime } from '../dates';
import { type RebateLeg, secondsOf } from './rebateApi';
import styles from './rebates.module.css';
import type { ClaimState } from './useRebateClaims';

/** Size by amount; place and rhythm by id, so that a bubble keeps them while its neighbours go. */
function layoutOf({ id, amount }: RebateLeg): CSSProperties {
  const seed = [...id].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0) * 37) % 997, 7);
  return {
    '--rb-size': `${Math.min(104, 60 + 7 * Math.log10(Math.max(10, amount)))}px`,
    '--rb-dx': `${(seed % 9) - 4}px`,
    '--rb-dur': `${2600 + (seed % 7) * 200}ms`,
    '--rb-delay': `${-seed * 3}ms`,
    '--rb-drift-dur': `${4200 + (seed % 5) * 300}ms`,
    '--rb-drift-delay': `${-seed * 5}ms`,
    '--rb-tilt-dur': `${5200 + (seed % 3) * 500}ms`,
    '--rb-tilt-delay': `${-seed * 7}ms`,
    '--rb-sheen-dur': `${3000 + (seed % 4) * 400}ms`,
    '--rb-sheen-delay': `${-seed * 2}ms`,
    '--rb-enter-delay': `${seed % 240}ms`,
  } as CSSProperties;
}

export function RebateBubble({
  leg,
  state,
  onClaim,
}: {
  leg: RebateLeg;
  state?: ClaimState;
  onClaim(legId: string): void;
}) {
  const quota = formatCount(leg.amount);
  const money = formatYuan(leg.amount);
  const title = leg.title || '已下架的分享';
  const expiry = formatUnixTime(secondsOf(leg.expires_at), 'md-hm');
  return (
    <li style={layoutOf(leg)}>
      <button
        type="button"
        className={styles.bubble}
        data-state={state}
        aria-busy={state === 'busy'}
        aria-label={`领取「${title}」的分享返佣 ${quota} 额度（${money}），${expiry} 到期`}
        title={`${title} · ${quota} 额度 ${money} · ${expiry} 到期`}
        disabled={state === 'busy' || state === 'popping'}
        onClick={() => onClaim(leg.id)}
      >
        <span className={styles.ball}>
          <strong>{quota}</strong>
          额度
        </span>
        <span className={styles.title}>{title}</span>
      </button>
      {state === 'popping' && <span className={styles.gain}>+{quota}</span>}
    </li>
  );
}
