import { memo, useMemo } from 'react';
import { useEditor } from '../../core/hooks/useEditor';
import { isMediaBacked } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { clamp } from '../../model/numbers';
import type { TimelineTrack } from '../../model/tracks';
import { useViewState } from '../view/viewContext';
import { blockSpan, ElementBlock, MIN_DETAILED_WIDTH_PX } from './blocks/ElementBlock';
import { SketchedBlocks } from './blocks/SketchedBlocks';
import { TransitionMarkers } from './blocks/TransitionMarkers';
import { useGestureState } from './gestures/gestureState';
import styles from './tracks.module.css';

interface TimelineTrackRowProps {
  track: TimelineTrack;
  top: number;
  height: number;
  assets: ReadonlyMap<string, MediaAsset>;
}

/** Mounts only the blocks that are near the view, so a long track costs no more than a short one. */
const TimelineTrackRow = memo(function TimelineTrackRow({
  track,
  top,
  height,
  assets,
}: TimelineTrackRowProps) {
  const zoomLevel = useViewState(state => state.zoomLevel);
  const isZooming = useViewState(state => state.isZooming);
  const mounted = useViewState(state => state.mounted);
  const selectedIds = useViewState(state =>
    state.selectedTrackIds.has(track.id) ? state.selectedIds : null,
  );
  const draggedIds = useGestureState(({ dragged }) => (dragged?.trackIds.has(track.id) ? dragged.ids : null));
  const shift = useGestureState(state => (draggedIds ? state.coarseShift : 0));
  const trimmedIds = useGestureState(state => state.trimmedIds);
  const targetElementId = useGestureState(({ drop }) => drop?.target.targetElement?.elementId);

  const sketched: { left: number; width: number }[] = [];
  const blocks = track.elements.map(element => {
    const isDragged = draggedIds?.has(element.id) ?? false;
    const { left, width } = blockSpan(element, zoomLevel);
    const shownLeft = isDragged ? left + shift : left;
    if (shownLeft > mounted.right || shownLeft + width < mounted.left) return null;
    const isSelected = selectedIds?.has(element.id) ?? false;
    if (isZooming && width < MIN_DETAILED_WIDTH_PX && !isSelected && !isDragged) {
      sketched.push({ left, width });
      return null;
    }
    return (
      <ElementBlock
        key={element.id}
        element={element}
        trackId={track.id}
        asset={isMediaBacked(element) ? assets.get(element.mediaId) : undefined}
        zoomLevel={zoomLevel}
        isZooming={isZooming}
        visibleLeft={clamp(mounted.left - shownLeft, 0, width)}
        visibleRight={clamp(mounted.right - shownLeft, 0, width)}
        isLocked={track.locked ?? false}
        isSelected={isSelected}
        isDragged={isDragged}
        isTrimmed={trimmedIds?.has(element.id) ?? false}
        isDropTarget={element.id === targetElementId}
      />
    );
  });

  return (
    <section
      aria-label={`选择轨道「${track.name}」`}
      className={styles.row}
      style={{ top, height, zIndex: draggedIds ? 3 : undefined }}
      data-track-id={track.id}
      data-selected={selectedIds ? '' : undefined}
      data-hidden={track.hidden || undefined}
      data-locked={track.locked || undefined}
      data-empty={track.elements.length === 0 || undefined}
    >
      {sketched.length > 0 && <SketchedBlocks type={track.type} spans={sketched} mounted={mounted} />}
      {blocks}
      {!!track.transitions?.length && (
        <TransitionMarkers track={track} zoomLevel={zoomLevel} mounted={mounted} />
      )}
    </section>
  );
});

export function TrackRows() {
  const rows = useViewState(state => state.rows);
  const from = useViewState(state => state.mounted.top);
  const to = useViewState(state => state.mounted.bottom);
  const dragged = useGestureState(state => state.dragged);
  const list = useEditor(editor => editor.media.getAssets());
  const assets = useMemo(() => new Map(list.map(asset => [asset.id, asset])), [list]);
  const [first] = rows;
  const isEmpty = rows.every(({ track }) => track.elements.length === 0);
  return (
    <>
      {rows
        .filter(
          ({ track, top, height }) => (top < to && top + height > from) || dragged?.trackIds.has(track.id),
        )
        .map(({ track, top, height }) => (
          <TimelineTrackRow key={track.id} track={track} top={top} height={height} assets={assets} />
        ))}
      {first && isEmpty && (
        <p className={styles.invitation} style={{ top: first.top, height: first.height }}>
          把素材拖到这里，或指向素材，点 +
        </p>
      )}
    </>
  );
}
