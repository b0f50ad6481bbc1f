import type { ReactNode } from 'react';
import type { Size } from '@/canvas/model/records';
import { zLayers } from '@/kit/zLayers';
import { canvasViewport } from '../../flow/viewport/canvasViewport';
import { followSelection, onPane, placeAboveSelection } from './followSelection';
import styles from './selection.module.css';

/** Names stand this far above their nodes. */
const nameHeight = 24;

/** The right rail floats over the pane, at the edge of a console that is docked there. */
function roomForBar(): Size {
  const free = canvasViewport.freeSize();
  const [pane, rail] = [canvasViewport.element(), document.querySelector('[data-rail=right]')];
  if (!pane || !rail) return free;
  return { ...free, width: rail.getBoundingClientRect().left - pane.getBoundingClientRect().left };
}

const aboveSelection = followSelection((bounds, size) =>
  placeAboveSelection(onPane({ ...bounds, y: bounds.y - nameHeight }), size, roomForBar()),
);

/** A toolbar that floats above the selection. */
export function SelectionBar({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div
      ref={aboveSelection}
      role="toolbar"
      aria-label={label}
      className={`seltoolbar ${styles.bar}`}
      style={{ zIndex: zLayers.CANVAS_FLYOUT }}
    >
      {children}
    </div>
  );
}

export const BarDivider = () => <span className={styles.divider} />;
