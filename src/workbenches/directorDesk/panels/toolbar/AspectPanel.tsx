import type { CSSProperties } from 'react';
import { director, useDirectorStore } from '../../store/director';
import { type AspectPreset, aspectPresets } from '../../viewport/aspectFrame';
import styles from './toolbar.module.css';

const presets: readonly AspectPreset[] = aspectPresets;

/** The shapes in which a shot can be framed. */
export function AspectPanel({ onClose }: { onClose(): void }) {
  const current = useDirectorStore(desk => desk.viewportAspectRatio);
  return (
    <div className={styles.aspects}>
      {presets.map(({ id, label, ratio }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === current}
          onClick={() => {
            director.setViewportAspectRatio(id);
            onClose();
          }}
        >
          <span data-free={!ratio || undefined} style={{ '--shape': ratio ?? 1.4 } as CSSProperties} />
          {label}
        </button>
      ))}
    </div>
  );
}
