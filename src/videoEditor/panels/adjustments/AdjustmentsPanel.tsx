import { editableElements } from '../../actions/editableSelection';
import { useEditor } from '../../core/hooks/useEditor';
import { isVisualElement } from '../../model/elements';
import { colorAdjustmentFilter } from '../../params/colorAdjustment';
import { PanelView } from '../../ui/PanelView';
import { ADJUSTMENT_PRESETS, adjustmentPresetParams } from './adjustmentPresets';
import styles from './adjustments.module.css';
import { applyColorParams } from './applyColorParams';

/** Gives all selected pictures one look. */
export function AdjustmentsPanel() {
  const editor = useEditor();
  const targets = useEditor(core =>
    editableElements(core).filter(({ element }) => isVisualElement(element) && element.type !== 'text'),
  );
  return (
    <PanelView title="调整">
      <p className={targets.length > 0 ? styles.hint : styles.none}>
        {targets.length > 0
          ? `点选预设应用到选中的 ${targets.length} 个片段；细调在右侧属性面板「调色」。`
          : '先在时间线选中一个视频或图片片段'}
      </p>
      <div className={styles.tiles}>
        {ADJUSTMENT_PRESETS.map(preset => (
          <button
            key={preset.id}
            type="button"
            title={preset.name}
            disabled={targets.length === 0}
            onClick={() => applyColorParams(editor, targets, adjustmentPresetParams({ preset }))}
          >
            <span
              className={styles.swatch}
              style={{ filter: colorAdjustmentFilter({ params: preset.values }) ?? undefined }}
            />
            {preset.name}
          </button>
        ))}
      </div>
    </PanelView>
  );
}
