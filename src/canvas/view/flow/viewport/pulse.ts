import { findNodeElement } from '../nodeElement';

/** The view has come to rest by then. */
const delayMs = 540;
const lifeMs = 1800;
const patienceFrames = 60;
const margin = 3;

/** Draws a pulsing outline around a node for a moment. Answers how to take it away before. */
export function pulseNode(nodeId: string): () => void {
  const overlay = document.createElement('div');
  overlay.className = 'orvex-focus-overlay';
  let frame = 0;
  let timer = setTimeout(() => lookFor(patienceFrames), delayMs);

  function lookFor(framesLeft: number) {
    const node = findNodeElement(nodeId);
    if (node) {
      document.body.append(overlay);
      timer = setTimeout(stop, lifeMs);
      follow(node);
    } else if (framesLeft > 0) frame = requestAnimationFrame(() => lookFor(framesLeft - 1));
  }

  function follow(node: Element) {
    const { x, y, width, height } = (
      node.querySelector('.velmor-node-container') ?? node
    ).getBoundingClientRect();
    overlay.hidden = width + height === 0;
    Object.assign(overlay.style, {
      left: `${x - margin}px`,
      top: `${y - margin}px`,
      width: `${width + 2 * margin}px`,
      height: `${height + 2 * margin}px`,
    });
    frame = requestAnimationFrame(() => follow(node));
  }

  function stop() {
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    overlay.remove();
  }
  return stop;
}
