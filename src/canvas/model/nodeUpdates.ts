import type { DocumentStore } from './documentStore';
import { mapList } from './lists';
import { primaryMediaFields } from './mediaFields';
import { patchData } from './patchData';
import type { CanvasNode } from './records';

type DataPatch = Readonly<Record<string, unknown>>;

export interface NodeUpdaterOptions {
  document: Pick<DocumentStore, 'node' | 'setNodes'>;
  isReadonly: () => boolean;
  /** Keeps a result until the project of its node is open for writing. */
  recordMissedWrite: (nodeId: string, patch: Record<string, unknown>) => unknown;
}

/** Only finished media are worth keeping. A failure must not: what is kept comes back as a success. */
function isFinishedResult(patch: DataPatch): boolean {
  const fields: readonly string[] = [...primaryMediaFields, 'images'];
  const holdsMedium = ([key, value]: [string, unknown]) => fields.includes(key.split('.')[0] ?? '') && value;
  return patch.status === 'success' && Object.entries(patch).some(holdsMedium);
}

/** Merges a patch into one node's data. A result that comes while its project can't be written waits for it. */
export function createNodeUpdater({ document, isReadonly, recordMissedWrite }: NodeUpdaterOptions) {
  return function updateNodeData(nodeId: string, patch: DataPatch): void {
    if (document.node(nodeId) && !isReadonly()) {
      document.setNodes(nodes =>
        mapList(nodes, node =>
          node.id === nodeId ? ({ ...node, data: patchData(node.data, patch) } as CanvasNode) : node,
        ),
      );
    } else if (isFinishedResult(patch)) {
      recordMissedWrite(nodeId, { ...patch });
    }
  };
}
