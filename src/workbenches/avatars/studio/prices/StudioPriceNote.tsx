import type { ReactNode } from 'react';
import type { PriceDisplay } from '@/generation/prices/table/priceDisplay';
import type { PriceRecommendation } from '@/generation/prices/table/priceTable';
import { PricePill } from '@/generation/prices/view/PricePill';
import styles from './prices.module.css';

interface PriceLineProps {
  hideLabel?: boolean;
  children: ReactNode;
}

export function PriceLine({ hideLabel, children }: PriceLineProps) {
  return (
    <span role="note" aria-label="价格预估" className={styles.line}>
      {!hideLabel && <span>预估价格</span>}
      {children}
    </span>
  );
}

export interface StudioPriceNoteProps {
  display: PriceDisplay | undefined;
  recommend?: PriceRecommendation;
  total?: string;
  /** The counted pieces: "× 4 张". */
  unitNote: string;
  hideLabel?: boolean;
  zIndex?: number;
}

/** What the price table says about a run of several pieces. */
export function StudioPriceNote(props: StudioPriceNoteProps) {
  const { display, recommend, total, unitNote, hideLabel, zIndex } = props;
  if (!display && !total) return null;
  return (
    <PriceLine hideLabel={hideLabel}>
      {display && <PricePill display={display} recommend={recommend} zIndex={zIndex} />}
      <span>{total ? `${unitNote} · ${total}` : unitNote}</span>
    </PriceLine>
  );
}
