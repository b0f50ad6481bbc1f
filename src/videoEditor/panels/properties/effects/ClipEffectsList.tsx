import { Sparkles } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import { useEditor } from '../../../core/hooks/useEditor';
import { listEffects } from '../../../effects/elementEffects';
import type { ElementEffect, VisualElement } from '../../../model/elements';
import type { ParamValue } from '../../../model/params';
import { useAssetPanelStore } from '../../assetPanelStore';
import { type ElementProps, useElementPreviewEdit } from '../params/useElementPreviewEdit';
import frame from '../properties.module.css';
import { TabHeader } from '../TabHeader';
import { EffectParamsSection } from './EffectParamsSection';
import styles from './effects.module.css';

function ClipEffectsEmptyState() {
  const setActiveTab = useAssetPanelStore(state => state.setActiveTab);
  return (
    <EmptyState
      className={frame.centred}
      icon={<Sparkles />}
      title="暂无特效"
      hint="从素材面板为该图层添加特效。"
      actions={
        <Button variant="secondary" size="sm" onClick={() => setActiveTab('effects')}>
          浏览特效面板
        </Button>
      }
    />
  );
}

/** Sorting a list by dragging its items onto one another. */
function useReorder(reorder: (move: { fromIndex: number; toIndex: number }) => void) {
  const [drag, setDrag] = useState<{ from: number; over: number }>();
  function markOf(index: number) {
    if (index === drag?.from) return 'dragged';
    if (index === drag?.over) return index < drag.from ? 'before' : 'after';
    return undefined;
  }
  return {
    start: (index: number) => setDrag({ from: index, over: index }),
    itemProps: (index: number) => ({
      'data-drag': markOf(index),
      onDragOver(event: DragEvent) {
        if (!drag) return;
        event.preventDefault();
        if (drag.over !== index) setDrag({ ...drag, over: index });
      },
      onDrop() {
        if (drag && drag.from !== index) reorder({ fromIndex: drag.from, toIndex: index });
        setDrag(undefined);
      },
      onDragEnd: () => setDrag(undefined),
    }),
  };
}

export function ClipEffectsList({ element, trackId }: ElementProps<VisualElement>) {
  const { timeline } = useEditor();
  const ref = { trackId, elementId: element.id };
  const edit = useElementPreviewEdit({ ...ref, fallback: element });
  const effects = listEffects(edit.renderElement);
  const reorder = useReorder(move => timeline.reorderClipEffects({ ...ref, ...move }));

  const previewParamOf = (effect: ElementEffect) => (key: string) => (value: ParamValue) => {
    const changed = { ...effect, params: { ...effect.params, [key]: value } };
    edit.previewUpdates({ effects: effects.map(other => (other === effect ? changed : other)) });
  };
  return (
    <>
      <TabHeader title="特效" />
      {effects.length === 0 && <ClipEffectsEmptyState />}
      <ul className={styles.list}>
        {effects.map((effect, index) => (
          <li key={effect.id} {...reorder.itemProps(index)}>
            <EffectParamsSection
              effect={effect}
              previewParam={previewParamOf(effect)}
              onCommit={edit.commit}
              onCancel={edit.discard}
              item={{
                onToggle: () => timeline.toggleClipEffect({ ...ref, effectId: effect.id }),
                onRemove: () => timeline.removeClipEffect({ ...ref, effectId: effect.id }),
                onDragStart: () => reorder.start(index),
              }}
            />
          </li>
        ))}
      </ul>
    </>
  );
}
