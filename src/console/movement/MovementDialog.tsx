/*
 * Renders the dialog in which a camera movement is put together from a preset, from single options
 * or from both. It holds no state of its own: each press builds a whole new selection for
 * `onChange`, and the preview, the badges and the pressed marks are derived from `selection` at
 * the next render. The caller owns `open` and decides what clearing, finishing and closing do.
 */
import { Check } from 'lucide-react';
import { movementOptions, type SingleChoiceGroup } from '@/generation/shots/movementOptions';
import {
  findMovementPreset,
  movementCategories,
  movementPresetLibrary,
} from '@/generation/shots/movementPresets';
import { applyMovementSelection, toggleMovementPreset } from '@/generation/shots/movementSelection';
import { shotMovementText } from '@/generation/shots/movementText';
import type { MovementSelection } from '@/generation/shots/records';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { Modal, type ModalProps } from '@/kit/overlays/Modal';
import { MovementChoiceGroup, MovementEffectsGroup } from './MovementGroups';
import styles from './movement.module.css';
import { countTweaks, describePresetChoices, mostLensEffects } from './movementRules';

/**
 * The controlled pair that the dialog hands on to its preset list. `onChange` takes the complete
 * next selection, not a change to merge.
 */
interface SelectionProps {
  selection: MovementSelection;
  onChange(selection: MovementSelection): void;
}

interface MovementDialogProps
  extends SelectionProps,
    Pick<ModalProps, 'open' | 'onClose' | 'sub' | 'controlHistoryRoot'> {
  /**
   * Neither button closes the dialog by itself; the caller has to change `open` for that.
   */
  onClear(): void;
  onDone(): void;
}

/**
 * Section titles, each with its groups and their labels, shown in the order written here. Partial
 * lets a section name only its own groups, so the compiler does not notice a group that no section
 * lists. Lens effects have a section of their own below, since they take several choices.
 */
const sections: Record<string, Partial<Record<SingleChoiceGroup, string>>> = {
  视角与运动: { perspective: '视角', primary: '主运动', secondary: '附加运动' },
  景别与构图: { framing: '景别 / 构图', focus: '对焦方式' },
  机位与控制: { rig: '机位 / 器材', speed: '节奏', mood: '氛围' },
};

/** A camera movement by preset or option by option: of a whole video, or of one shot of a storyboard. */
export function MovementDialog({ selection, onChange, onClear, onDone, ...modal }: MovementDialogProps) {
  const preset = findMovementPreset(selection.presetId);
  // Without a preset, each choice counts. With one, the lens effects count as one difference
  // however many differ: a changed speed and two other effects make 2.
  const tweaks = countTweaks(selection);
  // Built with the same two calls that the designer uses on finishing, so the preview there equals
  // the text that goes into the prompt.
  const preview = shotMovementText(applyMovementSelection({}, selection));
  // The option groups replace one field and keep `presetId`, so a tweaked preset still shows its
  // name beside the number of tweaks.
  return (
    <Modal
      {...modal}
      title="运镜设计 · 预设或逐组选择，镜头效果最多选 2"
      width={640}
      height={640}
      classNames={{ body: styles.body, foot: styles.foot }}
      footer={
        <>
          <p className={styles.preview} data-empty={!preview || undefined} title={preview}>
            {preview || '未设置运镜'}
          </p>
          <Button variant="secondary" onClick={onClear}>
            清空选中
          </Button>
          <Button onClick={onDone}>完成</Button>
        </>
      }
    >
      <PresetList selection={selection} onChange={onChange} />
      <div className={styles.sections}>
        <div className={styles.badges}>
          {preset && <Chip tone="brand">{preset.name}</Chip>}
          {tweaks > 0 && <Chip>已微调 {tweaks} 项</Chip>}
        </div>
        {Object.entries(sections).map(([title, groups]) => (
          <section key={title}>
            <h3>{title}</h3>
            {(Object.entries(groups) as [SingleChoiceGroup, string][]).map(([group, label]) => (
              <MovementChoiceGroup
                key={group}
                label={label}
                options={movementOptions[group]}
                value={selection[group]}
                onChange={id => onChange({ ...selection, [group]: id })}
              />
            ))}
          </section>
        ))}
        <section>
          <h3>镜头效果</h3>
          <MovementEffectsGroup
            label="镜头效果（最多选 2）"
            options={movementOptions.optics}
            values={selection.optics}
            maximum={mostLensEffects}
            onChange={optics => onChange({ ...selection, optics })}
          />
        </section>
      </div>
    </Modal>
  );
}

/**
 * The presets under their categories. The pressed mark depends on `presetId` alone, so a preset
 * stays marked after its options were changed one by one.
 */
function PresetList({ selection, onChange }: SelectionProps) {
  // Each category filters the whole library, so a preset whose `categoryId` matches no category
  // does not appear.
  return (
    <div className={styles.presets}>
      <h3>预设列表</h3>
      <p>默认不选。点击已选预设可取消。</p>
      {movementCategories.map(category => (
        <section key={category.id}>
          <h4 title={category.description}>{category.name}</h4>
          {movementPresetLibrary
            .filter(preset => preset.categoryId === category.id)
            .map(preset => (
              <button
                key={preset.id}
                type="button"
                className={styles.preset}
                title={preset.summary}
                aria-pressed={preset.id === selection.presetId}
                onClick={() => onChange(toggleMovementPreset(selection, preset.id))}
              >
                <span className="cx-ends">
                  {preset.name}
                  {preset.id === selection.presetId && <Check size={14} />}
                </span>
                <small className="cx-cut cx-fine">{describePresetChoices(preset)}</small>
              </button>
            ))}
        </section>
      ))}
    </div>
  );
}
