import { useMemo } from 'react';
import { estimateCreation, estimateRemix, type MusicPriceEstimate } from '../../compose/price/estimates';
import { useMusicPrice } from '../../compose/price/MusicPriceSlot';
import { buildRegenerateRemixRequest } from '../../compose/price/regenerateRemix';
import type { MusicWork } from '../../model/musicWork';
import styles from './regenerate.module.css';
import { creationInputOf } from './regenerateSong';

const noPrice: MusicPriceEstimate = { modelIds: [] };

function estimateAgain(song: MusicWork): MusicPriceEstimate {
  try {
    if (song.kind === 'remix') return estimateRemix(buildRegenerateRemixRequest(song, null));
  } catch {
    // Choosing the entry says why it can't be ordered again.
    return noPrice;
  }
  const input = creationInputOf(song, null);
  return input ? estimateCreation(input) : noPrice;
}

/** The entry of a song's menu that orders it again, with its price. */
export function RegenerateMenuLabel({ song }: { song: MusicWork }) {
  const price = useMusicPrice(useMemo(() => estimateAgain(song), [song]));
  const hint = '按相同参数重新生成';
  return (
    <span className={styles.label} title={price ? `${hint} · 预估价格 ${price}` : hint}>
      再次生成
      {price && <small>{price}</small>}
    </span>
  );
}
