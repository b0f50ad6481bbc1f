import type { CSSProperties } from 'react';
import { COLORS } from '../constants';
import styles from './editor.module.css';

interface SwatchRowProps {
  label: string;
  colors: readonly { value: string; label: string }[];
  value: string;
  onChange(color: string): void;
}

export function SwatchRow({ label, colors, value, onChange }: SwatchRowProps) {
  return (
    <fieldset className={styles.swatches} aria-label={label}>
      {colors.map(color => (
        <button
          key={color.value}
          type="button"
          title={color.label}
          aria-label={color.label}
          aria-pressed={value === color.value}
          data-empty={color.value === 'transparent' || undefined}
          style={{ '--color': color.value } as CSSProperties}
          onClick={() => onChange(color.value)}
        />
      ))}
    </fieldset>
  );
}

const offered = COLORS.slice(0, 6);

export const ColorSwatches = (props: Omit<SwatchRowProps, 'colors'>) => (
  <SwatchRow colors={offered} {...props} />
);
