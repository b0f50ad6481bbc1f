import { type ReactNode, useEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { AddToTimelineButton } from './AddToTimelineButton';
import styles from './assetCard.module.css';

export type Pointer = Pick<MouseEvent, 'clientX' | 'clientY'>;

const translationTo = ({ clientX, clientY }: Pointer) => `${clientX}px ${clientY}px`;

/** The small picture that follows the pointer while a card is dragged. */
export function DragPreview({
  start,
  showsPlus,
  children,
}: {
  start: Pointer;
  showsPlus: boolean;
  children: ReactNode;
}) {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    function follow(event: DragEvent) {
      // A busy page answers late, and the browser refuses a quick drop by what it has heard of the place before.
      event.preventDefault();
      box.current?.style.setProperty('translate', translationTo(event));
    }
    const listening = new AbortController();
    // In the capture phase, since a drop area may keep the event to itself.
    const options = { capture: true, signal: listening.signal };
    for (const type of ['dragenter', 'dragover', 'drop'] as const)
      document.addEventListener(type, follow, options);
    return () => listening.abort();
  }, []);

  return createPortal(
    <div ref={box} inert className={styles.floating} style={{ translate: translationTo(start) }}>
      {children}
      {showsPlus && <AddToTimelineButton tooltipText="添加到时间线，或拖动到指定位置" />}
    </div>,
    document.body,
  );
}
