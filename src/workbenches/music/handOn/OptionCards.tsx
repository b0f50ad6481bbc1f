import type { LucideIcon } from 'lucide-react';
import { useId } from 'react';
import styles from './optionCards.module.css';

export interface OptionCard<Kind extends string> {
  kind: Kind;
  icon: LucideIcon;
  title: string;
  desc: string;
  disabled?: boolean;
}

interface OptionCardsProps<Kind extends string> {
  label: string;
  options: readonly OptionCard<Kind>[];
  value: NoInfer<Kind>;
  onChange(kind: NoInfer<Kind>): void;
}

/** Offers a few choices that each need a word of explanation. */
export function OptionCards<Kind extends string>({
  label,
  options,
  value,
  onChange,
}: OptionCardsProps<Kind>) {
  const name = useId();
  return (
    <fieldset aria-label={label} className={styles.cards}>
      {options.map(({ kind, icon: Icon, title, desc, disabled }) => (
        <label key={kind} className={`cx-frame ${styles.card}`}>
          <input
            type="radio"
            name={name}
            checked={kind === value}
            disabled={disabled}
            onChange={() => onChange(kind)}
          />
          <Icon size={20} aria-hidden />
          <strong>{title}</strong>
          <span>{desc}</span>
        </label>
      ))}
    </fieldset>
  );
}
