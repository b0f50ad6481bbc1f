import { X } from 'lucide-react';
import { type PointerEvent, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { IconButton } from '@/kit/controls/IconButton';
import { isComposingKey } from '@/kit/keys';
import { zLayers } from '@/kit/zLayers';
import styles from './dock.module.css';

interface PromptFocusDockProps {
  charCount: number;
  onWidthChange(width: number): void;
  onClose(): void;
  children: ReactNode;
}

const defaultWidth = 440;

const clampWidth = (width: number) => Math.round(Math.max(320, Math.min(width, innerWidth / 2)));

function readWidth(): number {
  const stored = Number(readSetting(settingsKeys.promptFocusWidth));
  return clampWidth(stored > 0 ? stored : defaultWidth);
}

/** Room for a long prompt: a panel at the right edge of the window, whose width can be dragged. */
export function PromptFocusDock({ charCount, onWidthChange, onClose, children }: PromptFocusDockProps) {
  const [width, setWidth] = useState(readWidth);
  const [drag, setDrag] = useState<{ x: number; width: number }>();
  const customWidth = useRef(width);

  useEffect(() => {
    if (!drag) onWidthChange(width);
  }, [drag, width, onWidthChange]);

  // Pickers and dialogs take their Escape before it gets here.
  const closeOnEscape = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isComposingKey(event)) return;
    event.stopPropagation();
    onClose();
  });
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener('keydown', event => closeOnEscape(event), { signal });
    window.addEventListener('resize', () => setWidth(clampWidth), { signal });
    return () => listening.abort();
  }, []);

  function keep(next: number) {
    setWidth(next);
    setDrag(undefined);
    writeSetting(settingsKeys.promptFocusWidth, String(next));
  }

  function startDrag({ button, clientX, currentTarget, pointerId }: PointerEvent) {
    if (button !== 0) return;
    currentTarget.setPointerCapture(pointerId);
    setDrag({ x: clientX, width });
  }

  // The loss of capture may be told after a double click, whose width it must not take back.
  const endDrag = () => drag && keep(width);

  function toggleDefault() {
    const isDefault = width === clampWidth(defaultWidth);
    if (!isDefault) customWidth.current = width;
    keep(clampWidth(isDefault ? customWidth.current : defaultWidth));
  }

  return createPortal(
    <aside
      className={styles.dock}
      style={{ width, zIndex: zLayers.CANVAS_FLYOUT }}
      data-prompt-focus-dock="true"
      data-control-history-root="true"
      data-dragging={drag ? true : undefined}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the width is a comfort, not a function. */}
      <div
        className={styles.handle}
        title="拖拽调整宽度，双击复位默认"
        onPointerDown={startDrag}
        onPointerMove={({ clientX }) => drag && setWidth(clampWidth(drag.width + drag.x - clientX))}
        onPointerUp={endDrag}
        onLostPointerCapture={endDrag}
        onDoubleClick={toggleDefault}
      />
      <header className={styles.head}>
        <h2>提示词</h2>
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
