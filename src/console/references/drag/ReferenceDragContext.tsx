import {
  type CollisionDetection,
  closestCenter,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  PointerSensor,
  pointerWithin,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import { type ReactNode, useState } from 'react';
import { createPortal } from 'react-dom';
import { zLayers } from '@/kit/zLayers';
import { handleAddNodeToSelection, handleReorderWithUnpin } from '../pool/actions';
import { settleReferences } from '../settle';
import { useReferences } from '../store';
import { MediaFace } from '../strip/MediaFace';
import styles from '../strip/thumb.module.css';
import { type DragData, DragKindContext, referenceDropZone } from './dragData';

/** A press that moves less is a click. */
const sensorOptions = { activationConstraint: { distance: 5 } };

const dataOf = (thing: { data: { current?: unknown } }) => thing.data.current as DragData | undefined;

/**
 * Between two others, or beside the last one, a reference takes the place of the one that it has passed last. One that
 * is new comes from the end.
 */
const meets: CollisionDetection = args => {
  const met = pointerWithin(args);
  const { active, pointerCoordinates: pointer, droppableRects } = args;
  const dragged = dataOf(active);
  const isOwn = dragged?.dragKind === 'active';
  if (!dragged || !pointer || met[0]?.id !== (isOwn ? undefined : referenceDropZone)) return met;
  const start = droppableRects.get(isOwn ? active.id : dragged.item.nodeId)?.left ?? Infinity;
  const passed = closestCenter(args).filter(({ id }) => {
    const place = droppableRects.get(id);
    const isBeside = place && pointer.y >= place.top && pointer.y <= place.bottom;
    return isBeside && (place.left - start) * (pointer.x - place.left) >= 0;
  });
  return [...passed.slice(0, 1), ...met];
};

function drop({ active, over }: DragEndEvent) {
  const dragged = dataOf(active);
  if (!dragged || !over) return;
  const { nodeId } = dragged.item;
  if (dragged.dragKind !== 'active' && !useReferences.getState().regionNodeIds.includes(nodeId)) {
    handleAddNodeToSelection(nodeId);
    settleReferences();
  }
  const target = dataOf(over)?.item;
  if (target) handleReorderWithUnpin(nodeId, target.nodeId);
}

/** Thumbnails inside it can be dragged among the references. One that is dropped on another takes its place. */
export function ReferenceDragContext({ children }: { children: ReactNode }) {
  const sensors = useSensors(useSensor(PointerSensor, sensorOptions));
  const [dragged, setDragged] = useState<DragData>();
  return (
    <DndContext
      sensors={sensors}
      collisionDetection={meets}
      autoScroll={false}
      onDragStart={({ active }) => setDragged(dataOf(active))}
      onDragCancel={() => setDragged(undefined)}
      onDragEnd={event => {
        setDragged(undefined);
        drop(event);
      }}
    >
      <DragKindContext value={dragged?.dragKind}>{children}</DragKindContext>
      {createPortal(
        <DragOverlay dropAnimation={null} zIndex={zLayers.MENU}>
          {dragged && (
            <span className={`${styles.thumb} ${styles.carried}`}>
              <MediaFace item={dragged.item} />
            </span>
          )}
        </DragOverlay>,
        document.body,
      )}
    </DndContext>
  );
}
