import { type ReactEventHandler, Suspense, useEffect, useState, useSyncExternalStore } from 'react';
import { shownImageOf } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import type { Size } from '@/canvas/model/records';
import { useSliceGrid } from '@/canvas/view/modes/sliceGridStore';
import { latePart } from '@/kit/late/latePart';
import { Spinner } from '@/kit/status/Loading';
import { useDownscaledImage } from '@/storage/media/decoding/useDownscaledImage';
import { showsGrid } from '../../editors/slicing/shownGrid';
import type { NodeView } from '../../registry/records';
import { nodeThumbnailSide } from '../media/thumbnails';
import { GatedImage } from './GatedImage';
import styles from './pictures.module.css';

const SliceGrid = latePart(async () => (await import('./SliceGrid')).SliceGrid);

interface NodeImageViewerProps {
  node: NodeView;
  /** The picture's address; left out while its thumbnail is being made. */
  src?: string;
  onLoad: ReactEventHandler<HTMLImageElement>;
  onError: () => void;
}

/** The picture of a node, or the slices that it has been cut into. */
export function NodeImageViewer({ node, src, onLoad, onError }: NodeImageViewerProps) {
  const grid = useSliceGrid(node.id);
  const source = showsGrid(node) ? grid.source : undefined;
  return (
    <>
      <GatedImage
        src={src}
        onLoad={onLoad}
        onError={onError}
        onDoubleClick={node.actions.handleImageDoubleClick}
      />
      {src && !node.lodActive && !node.data.mediaMissing && <CloseUp node={node} />}
      {source && src && (
        <Suspense>
          <SliceGrid node={node} grid={grid} source={source} placeholder={src} />
        </Suspense>
      )}
      {grid.isSlicing && (
        <div className={styles.busy}>
          <Spinner size={24} />
        </div>
      )}
    </>
  );
}

const followViewport = (listener: () => void) => openDocument.subscribe('viewport', listener);

/** The long side of the copy to show: one of two, so that zooming makes few copies; 0 while the thumbnail is enough. */
function closeUpEdge({ width, height }: Size): number {
  const onScreen = Math.max(width, height) * openDocument.viewport.zoom * devicePixelRatio;
  if (onScreen <= nodeThumbnailSide * 1.2) return 0;
  return onScreen <= 2048 ? 2048 : 4096;
}

/** Covers the thumbnail with more pixels while the node is large on screen, which only a few can be at a time. */
function CloseUp({ node }: { node: NodeView }) {
  const wanted = useSyncExternalStore(followViewport, () => closeUpEdge(node.size));
  const [edge, setEdge] = useState(0);
  useEffect(() => {
    if (wanted === edge) return;
    // A node that is only panned past isn't worth reading its original.
    const timer = setTimeout(() => setEdge(wanted), 300);
    return () => clearTimeout(timer);
  }, [wanted, edge]);
  const sharp = useDownscaledImage(shownImageOf(node.data), edge);
  return sharp && <GatedImage src={sharp.url} className={styles.closeUp} />;
}
