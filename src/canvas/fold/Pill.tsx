import type { ReactNode } from 'react';
import { keepInside } from '@/kit/keepInside';
import styles from './pill.module.css';

/** A capsule of small buttons on the canvas. No press on it reaches the node or the pane. */
export function Pill({ className = '', children }: { className?: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps its buttons' events in
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same
    <div
      className={`${styles.pill} ${className} nodrag nopan`}
      onPointerDown={keepInside}
      onClick={keepInside}
      onDoubleClick={keepInside}
    >
      {children}
    </div>
  );
}

export function PillButton({
  title,
  onClick,
  children,
}: {
  title: string;
  onClick(): void;
  children: ReactNode;
}) {
  return (
    <button type="button" className={styles.button} title={title} onClick={onClick}>
      {children}
    </button>
  );
}
