import { type DragEvent, type ReactNode, type TransitionEvent, useEffect, useState } from 'react';
import { readSetting, type SettingsKey, settingsKeys, writeSetting } from '@/common/settings';
import { coversCanvas } from '../covers/covers';
import { isTypingTarget } from '../keys';
import { zLayers } from '../zLayers';
import { useIsSideDrawerOpen } from './openDrawer';
import { useSideWidth } from './useSideWidth';
import './drawer.css';

interface SideDrawerProps {
  /** By which `openSideDrawer` and `closeSideDrawer` know it. */
  id: string;
  /** The drawer's accessible name. */
  label: string;
  /** Where its width is stored. */
  storageKey: SettingsKey;
  /** The drawer's width until the user drags it. */
  usualWidth?: number;
  /** The share of the window that it takes at most, also while it is widened. */
  largestShare?: number;
  fullscreen?: boolean;
  showWidthHint?: boolean;
  /** Widens it for a while, in pixels. */
  widthBoost?: number;
  /** Its content isn't drawn while it is closed. */
  idleWhenCollapsed?: boolean;
  onWidthChange?(width: number): void;
  children: ReactNode;
}

const hintMs = 5000;
const slideMs = 240;

/** True once a closed drawer has slid away. */
function useIsIdle(open: boolean) {
  const [idle, setIdle] = useState(!open);
  if (open && idle) setIdle(false);
  useEffect(() => {
    if (open) return;
    const timer = setTimeout(() => setIdle(true), slideMs);
    return () => clearTimeout(timer);
  }, [open]);
  return { idle, endSlide: () => open || setIdle(true) };
}

/** Tells once that the drawer can be widened. */
function useWidthHint(isAsked: boolean) {
  const [isKnown, setKnown] = useState(() => readSetting(settingsKeys.drawerWidthHint) === '1');
  const isShown = isAsked && !isKnown;
  function dismiss() {
    if (!isShown) return;
    writeSetting(settingsKeys.drawerWidthHint, '1');
    setKnown(true);
  }
  useEffect(() => {
    if (!isShown) return;
    const timer = setTimeout(() => {
      writeSetting(settingsKeys.drawerWidthHint, '1');
      setKnown(true);
    }, hintMs);
    return () => clearTimeout(timer);
  }, [isShown]);
  return { isShown, dismiss };
}

/** The browser would leave the page for a file that nobody in the drawer takes. */
function refuseDrop(event: DragEvent): void {
  const isText = isTypingTarget(event.target) && !event.dataTransfer.types.includes('Files');
  if (event.defaultPrevented || isText) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = 'none';
}

/** A panel that slides in at the right edge. Keys, pastes and drops inside it are its own. */
export function SideDrawer({
  id,
  label,
  storageKey,
  usualWidth,
  largestShare,
  fullscreen = false,
  showWidthHint = true,
  widthBoost = 0,
  idleWhenCollapsed = false,
  onWidthChange,
  children,
}: SideDrawerProps) {
  const open = useIsSideDrawerOpen(id);
  const { width, isResizing, gripHandlers } = useSideWidth(storageKey, {
    largestShare,
    usualWidth,
    boost: fullscreen ? 0 : widthBoost,
  });
  const { idle, endSlide } = useIsIdle(open);
  const hint = useWidthHint(open && showWidthHint && !fullscreen);

  const shownWidth = fullscreen ? '100%' : width;
  useEffect(() => onWidthChange?.(width), [width, onWidthChange]);

  const states = {
    show: open,
    dragging: isResizing,
    fullscreen,
    'cd-idle': idleWhenCollapsed && idle,
  };
  const classes = Object.entries(states).flatMap(([name, applies]) => (applies ? name : []));
  return (
    // This frame stands where the drawer will be, so that all else makes room while the drawer still slides.
    <div
      ref={open ? coversCanvas('drawer') : undefined}
      className="cd-seat"
      style={{ width: shownWidth, zIndex: zLayers.DRAWER }}
      inert={!open}
    >
      <aside
        aria-label={label}
        className={['chatdrawer', ...classes].join(' ')}
        style={{ width: shownWidth }}
        data-side-drawer="true"
        onDragOver={refuseDrop}
        onTransitionEnd={({ propertyName, target, currentTarget }: TransitionEvent) =>
          propertyName === 'transform' && target === currentTarget && endSlide()
        }
      >
        {!fullscreen && (
          <div
            className="cd-grip"
            title="拖拽调整宽度，双击复位默认"
            {...gripHandlers}
            onPointerDown={event => {
              hint.dismiss();
              gripHandlers.onPointerDown(event);
            }}
          />
        )}
        {hint.isShown && (
          <button type="button" className="cd-hint" title="点击关闭" onClick={hint.dismiss}>
            ← 拖动调整宽度，双击复位（仅首次提示）
          </button>
        )}
        <div className="cd-content">{children}</div>
      </aside>
    </div>
  );
}
