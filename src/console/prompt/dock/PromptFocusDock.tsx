/*
 * Draws its children in a panel that is portalled into document.body, under a head with the
 * character count and a close button. It keeps no open state of its own: the button, Escape and
 * the callback given to takeDrawerPlace all end in the host's onClose, and the panel stays until
 * the host stops rendering it.
 */
import { X } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { createPortal } from 'react-dom';
import { settingsKeys } from '@/common/settings';
import { IconButton } from '@/kit/controls/IconButton';
import { coversCanvas } from '@/kit/covers/covers';
import { takeDrawerPlace } from '@/kit/drawers/openDrawer';
import { useSideWidth } from '@/kit/drawers/useSideWidth';
import { isComposingKey } from '@/kit/keys';
import { zLayers } from '@/kit/zLayers';
import styles from './dock.module.css';

interface PromptFocusDockProps {
  charCount: number;
  onClose(): void;
  children: ReactNode;
}

/** Room for a long prompt: a panel at the right edge of the window, whose width can be dragged. */
export function PromptFocusDock({ charCount, onClose, children }: PromptFocusDockProps) {
  const { width, isResizing, gripHandlers } = useSideWidth(settingsKeys.promptFocusWidth, {
    largestShare: 0.5,
  });
  const giveWay = useEffectEvent(onClose);
  // Taken once per mount, and what takeDrawerPlace returns is the effect's cleanup. The effect
  // event lets a host pass a new onClose at each render without the dock taking its place anew,
  // and the latest one is still called.
  useEffect(() => takeDrawerPlace('prompt', () => giveWay()), []);

  // Pickers and dialogs take their Escape before it gets here.
  const closeOnEscape = useEffectEvent((event: KeyboardEvent) => {
    // An Escape that belongs to an input method's composition must not close the dock.
    if (event.key !== 'Escape' || isComposingKey(event)) return;
    event.stopPropagation();
    onClose();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => closeOnEscape(event);
    // Listens in the bubble phase, so a handler further in that stops the event keeps the dock
    // open.
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);

  return createPortal(
    <aside
      ref={coversCanvas('drawer')}
      className={styles.dock}
      style={{ width, zIndex: zLayers.CANVAS_FLYOUT }}
      data-prompt-focus-dock="true"
      data-control-history-root="true"
      data-dragging={isResizing || undefined}
    >
      <div className={styles.handle} title="拖拽调整宽度，双击复位默认" {...gripHandlers} />
      <header className={styles.head}>
        <h2 className="cx-title">提示词</h2>
        <span>{charCount} 字</span>
        <IconButton label="关闭聚焦" title="关闭聚焦 (Esc)" onClick={onClose}>
          <X size={16} />
        </IconButton>
      </header>
      <div className={styles.body}>{children}</div>
    </aside>,
    document.body,
  );
}
