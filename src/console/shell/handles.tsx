import { ChevronDown, ChevronLeft, ChevronUp, GalleryHorizontal, Lock, LockOpen } from 'lucide-react';
import { type ButtonHTMLAttributes, type PointerEvent, useState } from 'react';
import styles from './handles.module.css';
import { resetDockWidth, resizeDock, storeDockWidth, useConsoleLayout } from './layout';
import {
  collapseConsole,
  expandConsole,
  toggleConsoleLock,
  toggleStrip,
  useConsoleVisibility,
} from './visibility';

function HandleButton({ title, ...button }: ButtonHTMLAttributes<HTMLButtonElement>) {
  return <button {...button} type="button" title={title} aria-label={title} />;
}

function LockButton() {
  const locked = useConsoleVisibility(state => state.locked);
  return (
    <HandleButton
      title={locked ? '解锁：恢复与节点工作台自动互斥' : '锁定当前状态（不随节点工作台自动切换）'}
      aria-pressed={locked}
      onClick={toggleConsoleLock}
    >
      {locked ? <Lock size={12} /> : <LockOpen size={12} />}
    </HandleButton>
  );
}

/** The handle that remains of a collapsed console. */
export function CollapsedConsoleHandle() {
  const stripHidden = useConsoleVisibility(state => state.stripHidden);
  return (
    <div className={styles.collapsed}>
      <HandleButton title={stripHidden ? '展开节点预览条' : '收起节点预览条'} onClick={toggleStrip}>
        <GalleryHorizontal size={12} />
      </HandleButton>
      <HandleButton title="展开中控台" className={styles.main} onClick={expandConsole}>
        <ChevronUp size={14} />
      </HandleButton>
      <LockButton />
    </div>
  );
}

/** The way to put the console away, and its lock. The lock stays in sight while it is closed. */
export function ConsoleLockBadge({ dockedLeft }: { dockedLeft: boolean }) {
  return (
    <div className={dockedLeft ? styles.inHeader : styles.underBar}>
      <HandleButton title="收起中控台" className={styles.main} onClick={collapseConsole}>
        {dockedLeft ? <ChevronLeft size={16} /> : <ChevronDown size={14} />}
      </HandleButton>
      <LockButton />
    </div>
  );
}

export function DockResizeHandle() {
  /** The panel's width less the pointer's place, as the drag began. */
  const [offset, setOffset] = useState<number | null>(null);
  function start(event: PointerEvent) {
    event.currentTarget.setPointerCapture(event.pointerId);
    setOffset(useConsoleLayout.getState().dockWidthPx - event.clientX);
  }
  function end() {
    setOffset(null);
    storeDockWidth();
  }
  return (
    <div
      className={styles.resize}
      title="拖拽调整宽度，双击复位默认"
      aria-hidden
      data-resizing={offset !== null || undefined}
      onPointerDown={start}
      onPointerMove={event => offset !== null && event.buttons > 0 && resizeDock(offset + event.clientX)}
      onLostPointerCapture={end}
      onDoubleClick={resetDockWidth}
    />
  );
}
