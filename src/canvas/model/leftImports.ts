import type { CanvasNode, CanvasNodeData } from './records';

/**
 * The nodes whose import, save or transcode went on in this page when their project was left, by project: copies share
 * node ids. After a restart nobody fills them any more.
 */
const left = new Map<string, Set<string>>();

export const isImporting = ({ importKind, importProgress }: CanvasNodeData): boolean =>
  importKind !== undefined || typeof importProgress === 'number';

/** A project gives way. */
export function noteLeftImports(projectId: string, nodes: readonly CanvasNode[]): void {
  const ids = nodes.filter(({ data }) => isImporting(data as CanvasNodeData)).map(({ id }) => id);
  if (ids.length > 0) left.set(projectId, new Set(ids));
}

/** A project returns, and these of its nodes are still being filled. */
export function takeLeftImports(projectId: string): ReadonlySet<string> {
  const ids = left.get(projectId) ?? new Set();
  left.delete(projectId);
  return ids;
}

/** The project in which this node was left. */
export const leftImportProject = (nodeId: string): string | undefined =>
  [...left].find(([, ids]) => ids.has(nodeId))?.[0];

export function endLeftImport(projectId: string, nodeId: string): void {
  left.get(projectId)?.delete(nodeId);
}
