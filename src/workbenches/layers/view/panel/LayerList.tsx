import { Sortable } from '@/kit/lists/Sortable';
import type { Layer, LayerStack } from '../../stack/records';
import { placeLayer } from '../actions/arrange';
import type { LayerHolder } from '../holder';
import { LayerRow } from './LayerRow';
import styles from './layerList.module.css';

interface LayerListProps {
  holder: LayerHolder;
  stack: LayerStack;
  selectedId: string | undefined;
  isReadonly?: boolean;
  onSelect(layerId: string): void;
  /** Answers the action that splits a layer further; nothing for layers that can't be split. */
  onSplitDeeper?(layer: Layer): (() => void) | undefined;
  onExport?(layer: Layer): (() => void) | undefined;
}

/** The list of layers, the topmost first. */
export function LayerList(props: LayerListProps) {
  const { holder, stack, selectedId, isReadonly = false, onSelect, onSplitDeeper, onExport } = props;
  const layers = stack.layers.toReversed();
  return (
    <Sortable items={layers} onMove={(id, overId) => placeLayer(holder, id, overId)}>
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
    </Sortable>
  );
}
