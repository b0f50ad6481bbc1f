import type { PointerEvent } from 'react';
import { useMediaPreviewStore } from '../../../preview/mediaPreviewStore';
import styles from './mediaPreview.module.css';

function seekToPointer({ currentTarget, clientX }: PointerEvent) {
  const { left, width } = currentTarget.getBoundingClientRect();
  if (width > 0) useMediaPreviewStore.getState().seekToFraction({ fraction: (clientX - left) / width });
}

/** While the preview plays this film, its card shows where, and a drag across it moves there. */
export function MediaScrubOverlay({ assetId }: { assetId: string }) {
  const progress = useMediaPreviewStore(state =>
    state.assetId === assetId && state.videoEl ? state.progress : null,
  );
  if (progress === null) return null;
  return (
    <div
      role="none"
      className={styles.scrub}
      // The browser's drag starts here, where it is refused, and not at the card.
      draggable
      onDragStart={event => event.preventDefault()}
      onPointerDown={event => {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        seekToPointer(event);
      }}
      // A pressed button alone isn't enough: a rubber band passes over the card that way too.
      onPointerMove={event => event.currentTarget.hasPointerCapture(event.pointerId) && seekToPointer(event)}
    >
      <div className={styles.playhead} style={{ left: `${progress * 100}%` }} />
    </div>
  );
}
