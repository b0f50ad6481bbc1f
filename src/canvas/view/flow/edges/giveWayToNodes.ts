/** All of a node, but only the name and the handles of a group: the lines of its members run over the rest. */
const taken = '.react-flow__node:not(.react-flow__node-group), .react-flow__node-group > * *';

/**
 * Lines are wide to the pointer, and lie over groups; a selected one over all nodes. The frame of a group lies over the
 * handles of others. What a node shows beneath them keeps its clicks. Answers how to stop.
 */
export function giveWayToNodes(canvas: HTMLElement): () => void {
  const listening = new AbortController();
  function follow({ target, clientX, clientY }: PointerEvent) {
    const isGivingWay = canvas.hasAttribute('data-on-node');
    if (!isGivingWay && !(target as Element).closest('.react-flow__edge, .react-flow__node-group')) return;
    const isOnNode = document.elementsFromPoint(clientX, clientY).some(element => element.matches(taken));
    canvas.toggleAttribute('data-on-node', isOnNode);
  }
  const options = { capture: true, passive: true, signal: listening.signal };
  canvas.addEventListener('pointermove', follow, options);
  // The canvas may have moved beneath a pointer that rests.
  canvas.addEventListener('pointerdown', follow, options);
  return () => listening.abort();
}
