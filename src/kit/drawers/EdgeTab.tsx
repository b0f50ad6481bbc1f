import { type ButtonHTMLAttributes, useEffect } from 'react';
import type { SettingsKey } from '@/common/settings';
import { coversCanvas } from '../covers/covers';
import { useDraggableTab } from './useDraggableTab';
import './edgeTab.css';

interface EdgeTabProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  /** Where it remembers how far down the user has dragged it. */
  storageKey: SettingsKey;
  defaultTop: number;
  /** The tab's distance from the right edge, in pixels. */
  offset: number;
  /** The tab's panel is open in its place. */
  isPutAway?: boolean;
  onClick(): void;
}

/** Opens a panel, at the right edge of a project. */
export function EdgeTab({ storageKey, defaultTop, offset, isPutAway, onClick, ...button }: EdgeTabProps) {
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
      style={{
        top,
        right: `calc(var(--covered-right) + ${offset}px)`,
        visibility: isPutAway ? 'hidden' : undefined,
      }}
      data-dragging={dragging}
      onClick={() => shouldHandleClick() && onClick()}
    />
  );
}
