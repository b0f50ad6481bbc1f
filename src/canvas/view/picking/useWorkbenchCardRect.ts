import { useEffect, useState } from 'react';
import type { Box } from '@/canvas/model/geometry';
import { isEqual } from '@/canvas/model/plainValues';
import { together } from '@/common/together';
import { findNodeElement } from '../flow/nodeElement';
import { projection } from '../flow/projection/projection';
import { canvasViewport } from '../flow/viewport/canvasViewport';

const eagerFrames = 60;
const retryMs = 250;

function boxOnCanvas(element: Element): Box {
  const { left, top, width, height } = element.getBoundingClientRect();
  const { zoom } = canvasViewport.current();
  const { x, y } = canvasViewport.screenToFlow({ clientX: left, clientY: top });
  return {
    x: Math.round(x),
    y: Math.round(y),
    width: Math.round(width / zoom),
    height: Math.round(height / zoom),
  };
}

/** Tells where a node's card stands, whenever that may have changed. The card may come late, and go. */
function watchCard(nodeId: string, report: (box: Box | undefined) => void): () => void {
  let card: Element | undefined;
  let [tries, frame] = [0, 0];
  let retry: ReturnType<typeof setTimeout> | undefined;
  const observer = new ResizeObserver(measureSoon);

  function measure() {
    if (!card?.isConnected) {
      observer.disconnect();
      card = findNodeElement(nodeId)?.querySelector('.velmor-node-workbench .nodewb') ?? undefined;
      if (card) observer.observe(card);
    }
    report(card && boxOnCanvas(card));
    if (card) return;
    if (++tries < eagerFrames) measureSoon();
    else retry = setTimeout(measure, retryMs);
  }

  function cancel() {
    cancelAnimationFrame(frame);
    clearTimeout(retry);
  }

  /** The card follows a change of the view only when that has been drawn. */
  function measureSoon() {
    cancel();
    frame = requestAnimationFrame(measure);
  }

  const stop = together(
    canvasViewport.subscribe(measureSoon),
    projection.subscribe(measureSoon),
    cancel,
    () => observer.disconnect(),
  );
  measure();
  return stop;
}

/** Where the workbench card of a node stands on the canvas. */
export function useWorkbenchCardRect(nodeId: string | null): Box | undefined {
  const [box, setBox] = useState<Box>();
  useEffect(() => {
    if (nodeId) return watchCard(nodeId, next => setBox(last => (isEqual(last, next) ? last : next)));
  }, [nodeId]);
  return nodeId ? box : undefined;
}
