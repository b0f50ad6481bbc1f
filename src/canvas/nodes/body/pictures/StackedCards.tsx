/*
 * Draws a decorative fan of a node's further pictures behind the one in front. The list is
 * filtered and cut to three before each card resolves its own media, so a card that turns out to
 * be unusable leaves its place empty and no fourth picture moves up.
 */
import type { CSSProperties } from 'react';
import { shownImageIndex } from '@/canvas/model/nodeContent';
import { mediaSyncStateOf } from '@/storage/media/sync/syncState';
import type { NodeView } from '../../registry/records';
import { useResolvedMedia } from '../media/useResolvedMedia';
import { GatedImage } from './GatedImage';
import { stackedCardStyle } from './pictureLayout';
import styles from './pictures.module.css';

/** Up to three of a run's other pictures, fanned out behind the one on show. */
export function StackedCards({ node: { data, size } }: { node: NodeView }) {
  // Positions are noted before filtering, so blanks still count: of ['a', '', 'b', 'c'] with 0 on
  // show, entries 2 and 3 become depths 0 and 1.
  const others = (data.images ?? [])
    .map((image, index) => ({ image, index }))
    .filter(({ image, index }) => image && index !== shownImageIndex(data))
    .slice(0, 3);
  return (
    <div className={styles.fan} aria-hidden>
      {others.map(({ image, index }, depth) => (
        <StackedCard key={index} image={image} style={stackedCardStyle(depth, size)} />
      ))}
    </div>
  );
}

function StackedCard({ image, style }: { image: string; style: CSSProperties }) {
  const { resolvedImage, isBroken, handleImageError } = useResolvedMedia({ image, isOneOfSeveral: true });
  if (!resolvedImage || isBroken || mediaSyncStateOf(resolvedImage)) return null;
  return <GatedImage src={resolvedImage} style={style} onError={handleImageError} />;
}
