/*
 * Draws the panel that lists the mannequins and edits the selected one. It keeps no state: the
 * list and the selection come in as props, and each click or slider move goes out through a
 * callback. The new values show once the parent passes them back.
 */
import { PersonStanding, Plus, Trash2 } from 'lucide-react';
import type { CSSProperties } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Slider } from '@/kit/controls/Slider';
import { actorColors, type LongStripActor } from './records';
import styles from './viewer.module.css';

/**
 * The parent owns the list, which is read-only here.
 */
interface ActorListProps {
  actors: readonly LongStripActor[];
  /**
   * May name a mannequin that has been removed, as removing doesn't clear the selection.
   */
  selectedId: string | undefined;
  onSelect(id: string): void;
  onAdd(): void;
  /**
   * The patch holds just the changed field, such as a scale of 1.5, and the parent merges it into
   * the mannequin.
   */
  onChange(id: string, patch: Partial<LongStripActor>): void;
  onRemove(id: string): void;
}

/**
 * The scale is rounded for its label because 1.15 * 100 gives 114.99999999999999 in floating
 * point. The colour goes to the style sheet as a custom property, which CSSProperties doesn't
 * know, hence the cast.
 */
export function ActorList({ actors, selectedId, onSelect, onAdd, onChange, onRemove }: ActorListProps) {
  // Undefined without a selection or with an outdated id. The sliders and colours are then left
  // out.
  const selected = actors.find(({ id }) => id === selectedId);
  return (
    <aside className={styles.actors} aria-label="假人">
      <Button size="sm" variant="secondary" iconLeft={<Plus />} onClick={onAdd}>
        添加假人
      </Button>
      {actors.length === 0 && <p className="cx-note">假人落在视角中心，可在画面里拖动，截图会带上它。</p>}
      <ul>
        {actors.map(({ id, name, color }) => (
          <li key={id} data-selected={id === selectedId || undefined}>
            <button type="button" aria-pressed={id === selectedId} onClick={() => onSelect(id)}>
              <PersonStanding size={16} style={{ color }} aria-hidden />
              {name}
            </button>
            <IconButton size="sm" label={`删除${name}`} onClick={() => onRemove(id)}>
              <Trash2 size={14} />
            </IconButton>
          </li>
        ))}
      </ul>
      {selected && (
        <div className="cx-stack">
          <Slider
            label="大小"
            value={selected.scale}
            min={0.3}
            max={4}
            step={0.05}
            format={value => `${Math.round(value * 100)}%`}
            onChange={scale => onChange(selected.id, { scale })}
          />
          <Slider
            label="旋转"
            value={selected.rotationDeg}
            min={-180}
            max={180}
            step={1}
            format={value => `${value}°`}
            onChange={rotationDeg => onChange(selected.id, { rotationDeg })}
          />
          <fieldset className={styles.colors} aria-label="颜色">
            {actorColors.map(color => (
              <button
                key={color}
                type="button"
                aria-label={color}
                aria-pressed={color === selected.color}
                style={{ '--color': color } as CSSProperties}
                onClick={() => onChange(selected.id, { color })}
              />
            ))}
          </fieldset>
        </div>
      )}
    </aside>
  );
}
