/*
 * Renders groups of toggle pills, one kind for a single choice and one for several up to a
 * maximum. Both wrap the same pills, which report a press together with the pill's state before
 * it; the wrappers turn that into the next value for the caller. Only the pop animation is local
 * state.
 */
import { useState } from 'react';
import type { MovementOption } from '@/generation/shots/movementOptions';
import { TogglePill } from '@/kit/controls/TogglePill';
import { toast } from '@/kit/dialogs/toast';
import styles from './movement.module.css';

interface GroupProps {
  label: string;
  options: readonly MovementOption[];
}

interface PillsProps extends GroupProps {
  chosen: readonly string[];
  /** No further option can be chosen. */
  isFull?: boolean;
  /**
   * `isChosen` tells the state before the press.
   */
  onToggle(id: string, isChosen: boolean): void;
}

function Pills({ label, options, chosen, isFull, onToggle }: PillsProps) {
  // A pill pops when the hand chooses it, not when a preset does.
  const [popped, setPopped] = useState<string>();
  return (
    <fieldset className={styles.group}>
      <legend>{label}</legend>
      {options.map(({ id, label }) => {
        const isChosen = chosen.includes(id);
        // The pop needs a pill that is both chosen and last pressed, so a press that removes a
        // choice or is refused shows none. Capped pills stay pressable, which lets the refusal be
        // explained.
        return (
          <span
            key={id}
            className={isChosen && id === popped ? styles.pop : undefined}
            data-capped={(isFull && !isChosen) || undefined}
            onAnimationEnd={() => setPopped(undefined)}
          >
            <TogglePill
              active={isChosen}
              onClick={() => {
                setPopped(id);
                onToggle(id, isChosen);
              }}
            >
              {label}
            </TogglePill>
          </span>
        );
      })}
    </fieldset>
  );
}

export function MovementChoiceGroup({
  value,
  onChange,
  ...group
}: GroupProps & { value: string; onChange(id: string): void }) {
  // An empty string means no choice, so pressing the chosen pill clears the group.
  return <Pills {...group} chosen={[value]} onToggle={(id, isChosen) => onChange(isChosen ? '' : id)} />;
}

interface EffectsGroupProps extends GroupProps {
  values: readonly string[];
  maximum: number;
  onChange(ids: string[]): void;
}

export function MovementEffectsGroup({ values, maximum, onChange, ...group }: EffectsGroupProps) {
  // Also true for a selection that arrives with more than the maximum.
  const isFull = values.length >= maximum;
  // Removal is tested first, so a full group can still shrink. With a maximum of 2 and a, b
  // chosen, pressing c only warns and pressing a leaves b.
  function toggle(id: string, isChosen: boolean) {
    if (isChosen) onChange(values.filter(other => other !== id));
    else if (isFull) toast.warning(`镜头效果最多选 ${maximum} 个`);
    else onChange([...values, id]);
  }
  return <Pills {...group} chosen={values} isFull={isFull} onToggle={toggle} />;
}
