import type { CanvasNode, CanvasNodeData, ContentNode } from './records';

/**
 * The nodes whose import, save or transcode went on in this page when their project was left, by project: copies share
 * node ids. Each with the time when that began. After a restart nobody fills them any more.
 */
const left = new Map<string, Map<string, number>>();

export const isImporting = ({ importKind, importProgress }: CanvasNodeData): boolean =>
  importKind !== undefined || typeof importProgress === 'number';

/** A project gives way. */
export function noteLeftImports(projectId: string, nodes: readonly CanvasNode[]): void {
  const importing = nodes.filter(({ data }) => isImporting(data as CanvasNodeData)) as ContentNode[];
  const starts = importing.map(({ id, data }) => [id, data.loadingStartedAt ?? 0] as const);
  if (starts.length > 0) left.set(projectId, new Map(starts));
}

/** A project returns, and these of its nodes are still being filled. */
export function takeLeftImports(projectId: string): ReadonlySet<string> {
  const ids = new Set(left.get(projectId)?.keys());
  left.delete(projectId);
  return ids;
}

/** The project in which this node was left. */
export const leftImportProject = (nodeId: string): string | undefined =>
  [...left].find(([, ids]) => ids.has(nodeId))?.[0];

/** Answers when it began. */
export function endLeftImport(projectId: string, nodeId: string): number {
  const startedAt = left.get(projectId)?.get(nodeId) ?? 0;
  left.get(projectId)?.delete(nodeId);
  return startedAt;
}
