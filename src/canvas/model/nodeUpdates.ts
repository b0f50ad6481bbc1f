import type { DocumentStore } from './documentStore';
import { noteOwnWrite } from './history/ownWrites';
import { mapList } from './lists';
import { primaryMediaFields } from './nodeFields';
import { patchData } from './patchData';
import type { CanvasNode } from './records';

type DataPatch = Readonly<Record<string, unknown>>;

export interface NodeUpdaterOptions {
  document: Pick<DocumentStore, 'node' | 'setNodes'>;
  isReadonly: () => boolean;
  /** Keeps a result until the project of its node is open for writing. */
  recordMissedWrite: (nodeId: string, patch: Record<string, unknown>) => unknown;
}

/** Where a run puts what it has made. The text of a text node is its prompt. */
const resultFields: readonly string[] = [...primaryMediaFields, 'images', 'prompt'];

/** Whether a patch holds a run's result. Only results are kept: a failure would come back as a success. */
export function isFinishedResult(patch: DataPatch): boolean {
  const holdsResult = ([key, value]: [string, unknown]) =>
    resultFields.includes(key.split('.')[0] ?? '') && Boolean(value);
  return patch.status === 'success' && Object.entries(patch).some(holdsResult);
}

/**
 * Merges a patch into one node's data. What the hand hasn't done is no step of the history, and outlives its
 * steps. A result that comes while its project can't be written waits for it.
 */
export function createNodeUpdater({ document, isReadonly, recordMissedWrite }: NodeUpdaterOptions) {
  return function updateNodeData(nodeId: string, patch: DataPatch, isByHand = false): void {
    const before = document.node(nodeId)?.data;
    if (before && !isReadonly()) {
      const data = patchData(before, patch);
      if (!isByHand) noteOwnWrite(nodeId, before, data);
      document.setNodes(nodes =>
        mapList(nodes, node => (node.id === nodeId ? ({ ...node, data } as CanvasNode) : node)),
      );
    } else if (isFinishedResult(patch)) {
      recordMissedWrite(nodeId, { ...patch });
    }
  };
}
