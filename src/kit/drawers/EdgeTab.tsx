import { type ButtonHTMLAttributes, useEffect } from 'react';
import type { SettingsKey } from '@/common/settings';
import { coversCanvas } from '../covers/covers';
import { useCoveredRight } from '../covers/useCoveredRight';
import { useDraggableTab } from './useDraggableTab';
import './edgeTab.css';

interface EdgeTabProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  /** Where it remembers how far down the user has dragged it. */
  storageKey: SettingsKey;
  defaultTop: number;
  /** The tab's distance from the right edge, in pixels. */
  offset: number;
  onClick(): void;
}

/** Opens a panel, at the right edge of a project. It is put away while a drawer stands there. */
export function EdgeTab({ storageKey, defaultTop, offset, onClick, ...button }: EdgeTabProps) {
  const isPutAway = useCoveredRight() > 0;
  const { top, dragging, ref, dragHandlers, shouldHandleClick } = useDraggableTab(storageKey, defaultTop);
  // Else it would hide the end of a node's toolbar.
  useEffect(() => (isPutAway ? undefined : coversCanvas('rail')(ref.current)), [isPutAway, ref]);
  return (
    <button
      {...button}
      {...dragHandlers}
      ref={ref}
      type="button"
      className="cx-edge-tab"
      style={{ top, right: offset, visibility: isPutAway ? 'hidden' : undefined }}
      data-dragging={dragging}
      onClick={() => shouldHandleClick() && onClick()}
    />
  );
}
