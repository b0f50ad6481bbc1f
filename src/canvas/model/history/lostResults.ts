import { hasNodeContent } from '../nodeContent';
import { getNodeCaption } from '../nodeNames';
import { type CanvasNode, type CanvasNodeData, isGroup } from '../records';
import { type HistoryEntry, nodesIn } from './entries';
import type { CanvasLists } from './steps';

/** The run whose result a node shows, by the time of its start. Copies show the same. */
function finishedRunOf(node: CanvasNode): number | undefined {
  const data = node.data as CanvasNodeData;
  const isFinished = data.status === 'success' && (hasNodeContent(data) || data.panoramaSource !== undefined);
  return isFinished || data.layerCount ? data.loadingStartedAt : undefined;
}

/** The nodes whose generated results a step has taken off the canvas, with their connections. */
export function lostResults(before: CanvasLists, now: readonly CanvasNode[]): CanvasLists {
  const left = new Set(now.map(finishedRunOf)).add(undefined);
  const nodes = before.nodes.filter(node => !left.has(finishedRunOf(node)));
  const ids = new Set(nodes.map(({ id }) => id));
  return {
    nodes,
    connections: before.connections.filter(({ source, target }) => ids.has(source) || ids.has(target)),
  };
}

/** What a step has taken out of the toolbox, which still has it. */
export function toolboxCopies(entry: HistoryEntry): readonly CanvasNode[] {
  if (entry.kind !== 'node-mutation' || entry.beforeNodes.length > 0) return [];
  return entry.afterNodes.some(node => isGroup(node) && node.data.toolboxId) ? entry.afterNodes : [];
}

/** Whether redoing this entry would bring the results back. */
export function holdsResults(entry: HistoryEntry | undefined, { nodes }: CanvasLists): boolean {
  const runs = new Set(nodes.map(finishedRunOf));
  return entry !== undefined && nodesIn(entry).some(node => runs.has(finishedRunOf(node)));
}

export function describeLost({ nodes }: CanvasLists): string {
  if (nodes.length > 1) return `已撤销 ${nodes.length} 个生成结果`;
  const name = nodes[0] && getNodeCaption(nodes[0].data as CanvasNodeData);
  return name ? `已撤销生成结果「${name}」` : '已撤销生成结果';
}
