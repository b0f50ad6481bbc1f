import { type PointerEvent, useEffect, useRef } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { endGestureSample, startGestureSample } from '@/canvas/model/quality/gestureSample';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { Size } from '@/canvas/model/records';
import { patchNode } from '@/projects/nodePatches';
import styles from './shell.module.css';

const smallestSide = 300;

interface ResizeGripProps {
  nodeId: string;
  size: Size;
  /** The size under the hand; nothing when it has let go. */
  onResize(size: Size | undefined): void;
}

/** The document hears of the size when the hand lets go, as one undo step. Answers how to end the drag early. */
function followResize({ nodeId, size: start, onResize }: ResizeGripProps, from: PointerEvent): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let sizing: Size | undefined;

  function follow({ buttons, clientX, clientY }: MouseEvent) {
    if (buttons === 0) return finish();
    const side = (before: number, travel: number) =>
      Math.max(smallestSide, Math.round(before + travel / openDocument.viewport.zoom));
    sizing = {
      width: side(start.width, clientX - from.clientX),
      height: side(start.height, clientY - from.clientY),
    };
    onResize(sizing);
  }

  function finish() {
    if (signal.aborted) return;
    listening.abort();
    endGestureSample();
    if (sizing) patchNode(nodeId, { sizing });
    onResize(undefined);
  }

  startGestureSample('node-resize');
  window.addEventListener('pointermove', follow, { signal });
  window.addEventListener('pointerup', finish, { signal });
  window.addEventListener('blur', finish, { signal });
  return finish;
}

export function ResizeGrip(props: ResizeGripProps) {
  const finish = useRef<() => void>(undefined);
  useEffect(() => () => finish.current?.(), []);

  function handleResizeStart(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0 || isCanvasReadonly()) return;
    event.preventDefault();
    event.stopPropagation();
    // Let go over the pane, the press would otherwise end as a click on it.
    event.currentTarget.setPointerCapture(event.pointerId);
    finish.current = followResize(props, event);
  }

  return (
    <div className={`nodrag nopan ${styles.grip}`} title="拖动调整大小" onPointerDown={handleResizeStart} />
  );
}
