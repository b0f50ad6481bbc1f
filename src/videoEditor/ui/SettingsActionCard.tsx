/*
 * Shows a title and a description with one small button beneath. `disabled` and `onClick` reach
 * the button through the rest props, while `busy` is passed on as its `loading`, so the caller
 * holds the state of the running action.
 */
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import styles from './section.module.css';

interface SettingsActionCardProps {
  title: string;
  description: ReactNode;
  /** The button's text. */
  action: string;
  busy?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

export function SettingsActionCard({
  title,
  description,
  action,
  busy = false,
  ...button
}: SettingsActionCardProps) {
  return (
    <div className={`cx-frame ${styles.card}`}>
      <div className={styles.cardTitle}>{title}</div>
      <div className={styles.cardText}>{description}</div>
      <Button {...button} variant="secondary" size="sm" loading={busy}>
        {action}
      </Button>
    </div>
  );
}
