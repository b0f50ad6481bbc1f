/*
 * Shows a sliced picture as a sortable grid without cutting any files: each cell holds the same
 * downscaled image, shifted to its own part. Selection and order live in the slice grid store, so
 * a click or a drop patches that store and the new state comes back through the props. A slice
 * with a replacement shows that picture instead of its part.
 */
import { arrayMove, useSortable } from '@dnd-kit/sortable';
import { useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import type { Size } from '@/canvas/model/records';
import {
  patchSliceGrid,
  type SliceGridState,
  type SliceItem,
  type SliceSource,
} from '@/canvas/view/modes/sliceGridStore';
import { Sortable } from '@/kit/lists/Sortable';
import { useDownscaledImage } from '@/storage/media/decoding/useDownscaledImage';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import type { NodeView } from '../../registry/records';
import { sliceCells, sliceCrop, sliceTracks } from './pictureLayout';
import styles from './slices.module.css';

interface SliceGridProps {
  node: NodeView;
  grid: SliceGridState;
  source: SliceSource;
  /** Stands for the source until its smaller copy is there. */
  placeholder: string;
}

/**
 * Twice the node's long side in device pixels, which leaves room for zooming in: 400 by 300 at a
 * pixel ratio of 2 gives 400 * 2 * 2 = 1600.
 */
const downscaleTargetFor = ({ width, height }: Size) =>
  Math.round(Math.max(width, height) * devicePixelRatio * 2);

/** The cells of a sliced picture: a click selects one, a drag moves it to another's place. */
export function SliceGrid({ node, grid, source, placeholder }: SliceGridProps) {
  const { items, selectedSliceId } = grid;
  // Worked out once on mounting, so resizing the node doesn't call for a new copy at each step.
  const [maxEdge] = useState(() => downscaleTargetFor(node.size));
  // Matched to the items by position, not by id: a slice that has been moved takes the cell of its
  // new place.
  const cells = sliceCells(grid);
  const src = useDownscaledImage(source.src, maxEdge)?.url ?? placeholder;

  function reorder(id: string, overId: string) {
    const placeOf = (wanted: string) => items.findIndex(item => item.id === wanted);
    // The slices in between shift by one, the two don't swap: dragging a onto c turns a, b, c, d
    // into b, c, a, d. Both ids must be among the items.
    patchSliceGrid(node.id, { items: arrayMove(items, placeOf(id), placeOf(overId)) });
  }

  return (
    <Sortable isGrid items={items} onMove={reorder}>
      <div data-slices className={`nodrag nokey ${styles.grid}`} style={sliceTracks(grid)}>
        {items.map((item, at) => (
          <SortableSlice
            key={item.id}
            item={item}
            source={{ ...source, src }}
            cell={cells[at] as Size}
            selected={item.id === selectedSliceId}
            onSelect={() =>
              patchSliceGrid(node.id, {
                selectedSliceId: item.id === selectedSliceId ? undefined : item.id,
              })
            }
          />
        ))}
      </div>
    </Sortable>
  );
}

interface SortableSliceProps {
  item: SliceItem;
  source: SliceSource;
  cell: Size;
  selected: boolean;
  onSelect: () => void;
}

function SortableSlice({ item, source, cell, selected, onSelect }: SortableSliceProps) {
  const { attributes, listeners, setNodeRef, transform, transition, isDragging } = useSortable({
    id: item.id,
  });
  // A replacement is shown without the crop, since the slice's rectangle refers to the source
  // picture.
  const replacement = useDisplayMediaUrl(item.replaceSrc);
  // The sorting kit measures on screen, and the cell moves on the zoomed canvas.
  const { zoom } = openDocument.viewport;
  // Dividing by the zoom keeps the slice under the pointer: 60 px on screen at zoom 0.5 are 120 px
  // on the canvas. Without a transform the style is left out.
  const moved = transform ? `translate(${transform.x / zoom}px, ${transform.y / zoom}px)` : undefined;
  return (
    <button
      type="button"
      ref={setNodeRef}
      {...attributes}
      {...listeners}
      aria-pressed={selected}
      data-dragging={isDragging || undefined}
      className={styles.slice}
      style={{ transform: moved, transition }}
      onClick={onSelect}
    >
      <img
        alt=""
        draggable={false}
        src={replacement ?? source.src}
        style={replacement ? undefined : sliceCrop(item.rect, source, cell)}
      />
      <span>点击选中 · 拖动换位</span>
    </button>
  );
}
