import {
  closestCenter,
  DndContext,
  type DragEndEvent,
  KeyboardSensor,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core';
import { SortableContext, sortableKeyboardCoordinates, verticalListSortingStrategy } from '@dnd-kit/sortable';
import type { Layer, LayerStack } from '../../stack/records';
import { placeLayer } from '../actions/arrange';
import type { LayerHolder } from '../holder';
import { LayerRow } from './LayerRow';
import styles from './layerList.module.css';

const pointerOptions = { activationConstraint: { distance: 5 } };
const keyboardOptions = { coordinateGetter: sortableKeyboardCoordinates };

interface LayerListProps {
  holder: LayerHolder;
  stack: LayerStack;
  selectedId: string | undefined;
  isReadonly?: boolean;
  onSelect(layerId: string): void;
  /** Only for the layers that it answers something for. */
  onSplitDeeper?(layer: Layer): (() => void) | undefined;
  onExport?(layer: Layer): (() => void) | undefined;
}

/** The topmost layer comes first. */
export function LayerList(props: LayerListProps) {
  const { holder, stack, selectedId, isReadonly = false, onSelect, onSplitDeeper, onExport } = props;
  const sensors = useSensors(
    useSensor(PointerSensor, pointerOptions),
    useSensor(KeyboardSensor, keyboardOptions),
  );
  const layers = stack.layers.toReversed();
  const reorder = ({ active, over }: DragEndEvent) =>
    over && placeLayer(holder, String(active.id), String(over.id));
  return (
    <DndContext sensors={sensors} collisionDetection={closestCenter} onDragEnd={reorder}>
      <SortableContext items={layers} strategy={verticalListSortingStrategy}>
        <ul className={styles.list} aria-label="图层列表">
          {layers.map((layer, index) => (
            <LayerRow
              key={layer.id}
              holder={holder}
              layer={layer}
              source={stack.source}
              isSelected={layer.id === selectedId}
              isReadonly={isReadonly}
              canMoveUp={index > 0}
              canMoveDown={index < layers.length - 1}
              onSelect={() => onSelect(layer.id)}
              onSplitDeeper={onSplitDeeper?.(layer)}
              onExport={onExport?.(layer)}
            />
          ))}
        </ul>
      </SortableContext>
    </DndContext>
  );
}
