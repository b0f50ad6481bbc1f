import {
  closestCenter,
  DndContext,
  KeyboardSensor,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import {
  rectSortingStrategy,
  SortableContext,
  sortableKeyboardCoordinates,
  useSortable,
  verticalListSortingStrategy,
} from '@dnd-kit/sortable';
import type { ReactNode } from 'react';

const pointerOptions = { activationConstraint: { distance: 5 } };
const keyboardOptions = { coordinateGetter: sortableKeyboardCoordinates };

interface SortableProps {
  /** In the order in which the children show them. */
  items: readonly { id: string }[];
  /** The items also stand beside each other, not only one below the other. */
  isGrid?: boolean;
  /** The user has dropped an item on another's place. */
  onMove(id: string, overId: string): void;
  children: ReactNode;
}

/** Lets the user drag items into another order, with the pointer or the keyboard. A row of them calls `useSortableRow`. */
export function Sortable({ items, isGrid = false, onMove, children }: SortableProps) {
  const sensors = useSensors(
    useSensor(PointerSensor, pointerOptions),
    useSensor(KeyboardSensor, keyboardOptions),
  );
  return (
    <DndContext
      sensors={sensors}
      collisionDetection={closestCenter}
      onDragEnd={({ active, over }) => {
        if (over && over.id !== active.id) onMove(String(active.id), String(over.id));
      }}
    >
      <SortableContext
        items={items.map(({ id }) => id)}
        strategy={isGrid ? rectSortingStrategy : verticalListSortingStrategy}
      >
        {children}
      </SortableContext>
    </DndContext>
  );
}

/** The attributes of a row that moves up and down, and of what it is dragged by. */
export function useSortableRow(id: string, disabled = false) {
  const { attributes, listeners, setNodeRef, setActivatorNodeRef, transform, transition, isDragging } =
    useSortable({ id, disabled });
  return {
    row: {
      ref: setNodeRef,
      style: {
        transform: transform ? `translateY(${transform.y}px)` : undefined,
        transition: isDragging ? undefined : transition,
      },
      'data-dragging': isDragging || undefined,
    },
    handle: { ...attributes, ...listeners, ref: setActivatorNodeRef },
  };
}
