/*
 * Provides the frame of a floating toolbar and a divider for its content. The position is not part
 * of rendering: a ref hands the element to followSelection, which gets its place from the
 * selection's bounds, the bar's size and the clear part of the pane.
 */
import type { ReactNode } from 'react';
import { withName } from '@/canvas/model/placement/findFreePlacement';
import { clearRoom } from '@/kit/covers/covers';
import { zLayers } from '@/kit/zLayers';
import { canvasViewport } from '../../flow/viewport/canvasViewport';
import { followSelection, onPane, placeAboveSelection } from './followSelection';
import styles from './selection.module.css';

/**
 * Created once, so the ref keeps its identity; a new one per render would make React detach and
 * attach it again.
 */
const aboveSelection = followSelection((bounds, size) =>
  placeAboveSelection(onPane(withName(bounds)), size, canvasViewport.onPane(clearRoom('bar'))),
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
