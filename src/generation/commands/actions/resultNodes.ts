import { startUnasked } from '@/canvas/model/commands/unasked';
import { openDocument } from '@/canvas/model/openDocument';
import { wait } from '@/common/async';
import { CanvasCommandError } from '../records';

const tickMs = 50;

/** Looks again and again until the condition holds or the time is over, and answers whether it holds. */
export async function pollUntil(holds: () => boolean, windowMs: number): Promise<boolean> {
  const deadline = Date.now() + windowMs;
  while (!holds() && Date.now() < deadline) await wait(tickMs);
  return holds();
}

/** Nodes that an action has answered, or is about to. Several run at once, and each must tell of its own alone. */
const claimed = new Set<string>();

export const claimNode = (id: string): void => void claimed.add(id);

/** Asks a tool, and answers the nodes that have since been connected from the source. */
export async function waitForResultNodes(
  sourceId: string,
  request: () => unknown,
  windowMs = 3000,
): Promise<string[]> {
  const before = new Set(openDocument.nodeIds);
  const own = new Set<string>();
  function claimResults(): boolean {
    for (const { source, target } of openDocument.connections) {
      if (source !== sourceId || before.has(target) || claimed.has(target) || !openDocument.node(target))
        continue;
      claimNode(target);
      own.add(target);
    }
    return own.size > 0;
  }
  const asked = startUnasked(request);
  // What stands at once is this action's, also where others ask in the same moment.
  claimResults();
  await asked;
  if (!(await pollUntil(claimResults, windowMs))) {
    throw new CanvasCommandError(
      'TIMEOUT',
      `${Math.round(windowMs / 1000)} 秒内未见节点 ${sourceId} 的结果节点：可能被画布拒绝（看画布提示），也可能仍在准备中（可能已开始计费）；先用 tq_canvas_list 确认，不要用同样参数重发`,
      { guided: true },
    );
  }
  // A tool may add the siblings of its first result a moment later.
  await wait(tickMs);
  claimResults();
  return [...own].filter(id => openDocument.node(id));
}
