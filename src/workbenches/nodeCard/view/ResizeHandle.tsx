import { type PointerEvent, type RefObject, useRef } from 'react';
import styles from './card.module.css';
import { resizedBy, type WorkbenchSize } from './cardSize';

interface ResizeHandleProps {
  root: RefObject<HTMLElement | null>;
  scale: number;
  /** Called when the drag begins and when it ends. In between, the size is written to the element. */
  onResize(size: WorkbenchSize): void;
}

export function ResizeHandle({ root, scale, onResize }: ResizeHandleProps) {
  const drag = useRef<{ x: number; y: number; start: Required<WorkbenchSize>; size: WorkbenchSize }>(
    undefined,
  );

  function begin({ button, clientX: x, clientY: y, currentTarget, pointerId }: PointerEvent) {
    const editor = root.current?.querySelector<HTMLElement>('.wprompt-ed');
    if (button !== 0 || !root.current || !editor) return;
    const start = { width: root.current.offsetWidth, promptHeight: editor.offsetHeight };
    drag.current = { x, y, start, size: start };
    currentTarget.setPointerCapture(pointerId);
    onResize(start);
  }

  function move({ clientX, clientY }: PointerEvent) {
    if (!drag.current) return;
    const size = resizedBy(
      drag.current.start,
      { x: clientX - drag.current.x, y: clientY - drag.current.y },
      scale,
    );
    drag.current.size = size;
    root.current?.style.setProperty('--wb-w', `${size.width}px`);
    root.current?.style.setProperty('--wb-ph', `${size.promptHeight}px`);
  }

  function end() {
    if (drag.current) onResize(drag.current.size);
    drag.current = undefined;
  }

  return (
    <div
      className={styles.resize}
      title="拖动调整大小"
      onPointerDown={begin}
      onPointerMove={move}
      onLostPointerCapture={end}
    />
  );
}
