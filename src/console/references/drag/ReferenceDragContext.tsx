import {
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
import { type DragData, DragKindContext } from './dragData';

/** A press that moves less is a click. */
const sensorOptions = { activationConstraint: { distance: 5 } };

const dataOf = (thing: { data: { current?: unknown } }) => thing.data.current as DragData | undefined;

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
      collisionDetection={pointerWithin}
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
