import { useViewport } from '@xyflow/react';
import { useSyncExternalStore } from 'react';
import { zLayers } from '@/kit/zLayers';
import { alignmentGuideStore } from './alignmentGuideStore';
import styles from './guides.module.css';
import type { AlignmentGuide } from './snapping';

export function AlignmentGuides() {
  const guides = useSyncExternalStore(alignmentGuideStore.subscribe, alignmentGuideStore.getSnapshot);
  return guides.length > 0 && <Lines guides={guides} />;
}

/** The guide lines are drawn in the pixels of the pane: one pixel wide at any zoom. */
function Lines({ guides }: { guides: readonly AlignmentGuide[] }) {
  const viewport = useViewport();
  return guides.map(({ axis, position }) => (
    <div
      key={`${axis}${position}`}
      aria-hidden
      className={styles[axis]}
      data-guide={axis}
      style={{
        zIndex: zLayers.NODE_UI - 1,
        transform: `translate${axis.toUpperCase()}(${Math.round(position * viewport.zoom + viewport[axis])}px)`,
      }}
    />
  ));
}
