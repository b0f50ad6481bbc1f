import { useMemo } from 'react';
import { estimateSong, type MusicPriceEstimate } from '../../compose/price/estimates';
import { useMusicPrice } from '../../compose/price/MusicPriceSlot';
import type { MusicWork } from '../../model/musicWork';
import styles from './regenerate.module.css';
import { requestAgain } from './regenerateSong';

function estimateAgain(song: MusicWork): MusicPriceEstimate {
  try {
    return estimateSong(requestAgain(song, null));
  } catch {
    // Choosing the entry says why it can't be ordered again.
    return { modelIds: [] };
  }
}

/** The entry of a song's menu that orders it again, with its price. */
export function RegenerateMenuLabel({ song }: { song: MusicWork }) {
  const price = useMusicPrice(useMemo(() => estimateAgain(song), [song]));
  const hint = '按相同参数重新生成';
  return (
    <span className={styles.label} title={price ? `${hint} · 预估价格 ${price}` : hint}>
      再次生成
      {price && <small className="cx-fine">{price}</small>}
    </span>
  );
}
