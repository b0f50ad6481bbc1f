/** Learns from React itself, by the hook of its developer tools, which components ran. Must load before React. */

interface Fiber {
  type: unknown;
  flags: number;
  stateNode: unknown;
  child: Fiber | null;
  sibling: Fiber | null;
  alternate: Fiber | null;
}

const performedWork = 1;

let redrawn: Set<string> | undefined;

function visit(fiber: Fiber, outerNodeId: string) {
  const { stateNode } = fiber;
  const isNode = stateNode instanceof HTMLElement && stateNode.matches('.react-flow__node');
  const nodeId = isNode ? (stateNode.dataset.id ?? '') : outerNodeId;
  if (fiber.flags & performedWork) redrawn?.add(nodeId);
  // What React has skipped keeps its children, with the flags of earlier times.
  if (fiber.child === fiber.alternate?.child) return;
  for (let { child } = fiber; child; child = child.sibling) visit(child, nodeId);
}

Object.assign(globalThis, {
  __REACT_DEVTOOLS_GLOBAL_HOOK__: {
    supportsFiber: true,
    inject: () => 1,
    onCommitFiberRoot: (_: number, root: { current: Fiber }) => redrawn && visit(root.current, ''),
  },
});

/** The ids of the nodes in which a component ran; "" for one outside every node. */
export async function redrawsDuring(work: () => Promise<void>): Promise<string[]> {
  const found = new Set<string>();
  redrawn = found;
  await work();
  redrawn = undefined;
  return [...found];
}
