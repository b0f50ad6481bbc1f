import type { TrackType } from '../../../model/tracks';
import { getTrackHeight } from '../../view/rows';
import type { PixelSpan } from '../../view/TimelineView';
import styles from './blocks.module.css';

interface SketchedBlocksProps {
  type: TrackType;
  spans: { left: number; width: number }[];
  mounted: PixelSpan;
}

/** A row's plain bars as one shape: a zoom would otherwise lay out hundreds of elements in every frame. */
export function SketchedBlocks({ type, spans, mounted }: SketchedBlocksProps) {
  const height = getTrackHeight(type);
  const bars = spans.map(
    ({ left, width }) => `M${left - mounted.left + 1} 0h${width - 2}v${height}h${2 - width}z`,
  );
  return (
    <svg
      aria-hidden
      className={styles.block}
      style={{ left: mounted.left, width: mounted.right - mounted.left, height }}
      data-tone={type}
    >
      <path d={bars.join('')} fill="var(--tone)" />
    </svg>
  );
}
