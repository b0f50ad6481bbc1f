import type { MouseEvent, ReactNode } from 'react';
import styles from './sidePanel.module.css';

interface LayerToolButtonProps {
  icon: ReactNode;
  label: string;
  title?: string;
  /** Whether the tool is on. Given only for tools that can be on or off. */
  active?: boolean;
  disabled?: boolean;
  onClick(event: MouseEvent<HTMLButtonElement>): void;
  children?: ReactNode;
}

export function LayerToolButton({ icon, label, active, children, ...button }: LayerToolButtonProps) {
  return (
    <button type="button" className={styles.tool} aria-label={label} aria-pressed={active} {...button}>
      {icon}
      <span>{label}</span>
      {children}
    </button>
  );
}
