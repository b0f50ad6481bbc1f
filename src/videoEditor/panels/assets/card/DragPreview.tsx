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
    const follow = (event: DragEvent) => box.current?.style.setProperty('translate', translationTo(event));
    // In the capture phase, since a drop area may keep the event to itself.
    document.addEventListener('dragover', follow, true);
    return () => document.removeEventListener('dragover', follow, true);
  }, []);

  return createPortal(
    <div ref={box} inert className={styles.floating} style={{ translate: translationTo(start) }}>
      {children}
      {showsPlus && <AddToTimelineButton tooltipText="添加到时间线，或拖动到指定位置" />}
    </div>,
    document.body,
  );
}
