import { endLeftImport, isImporting, leftImportProject } from '@/canvas/model/leftImports';
import { filterList } from '@/canvas/model/lists';
import { isFinishedResult } from '@/canvas/model/nodeUpdates';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import type { CanvasNodeData } from '@/canvas/model/records';
import { LruMap } from '@/common/lruMap';
import { recordMissedWrite, updateNodeData } from '@/projects/services';
import { persistImageBlob, type SavedImage } from '@/storage/assets/persistImage';

/**
 * How work ended for nodes that the history still holds as loading. Undo or redo may bring such a node back, and nobody
 * would fill it any more.
 */
const outcomes = new LruMap<string, CanvasNodeData | 'discarded'>(200);
let isWatching = false;

const workEnded = {
  status: undefined,
  loadingStartedAt: undefined,
  importKind: undefined,
  importProgress: undefined,
};

function removeNode(nodeId: string) {
  openDocument.change({
    nodes: nodes => filterList(nodes, ({ id }) => id !== nodeId),
    connections: connections =>
      filterList(connections, ({ source, target }) => source !== nodeId && target !== nodeId),
    selectedNodeIds: ids => filterList(ids, id => id !== nodeId),
  });
}

function settleReturnedNodes() {
  for (const { id, data } of openDocument.nodes) {
    const outcome = outcomes.get(id);
    const isWaiting = isImporting(data as CanvasNodeData);
    if (outcome === 'discarded') removeNode(id);
    else if (outcome && isWaiting) updateNodeData(id, outcome);
  }
}

function remember(nodeId: string, outcome: CanvasNodeData | 'discarded') {
  outcomes.set(nodeId, outcome);
  if (!isWatching) openDocument.subscribe('nodeIds', () => queueMicrotask(settleReturnedNodes));
  isWatching = true;
}

/** Ends a node's import, save or transcode with these fields. The user may have asked for them as a step of its own. */
export function settleNode(nodeId: string, data: CanvasNodeData, isStep = false): void {
  const patch = { ...workEnded, ...data };
  const projectId = leftImportProject(nodeId);
  if (projectId) {
    const startedAt = endLeftImport(projectId, nodeId);
    const result = { ...patch, status: patch.status ?? 'success' };
    if (isFinishedResult(result)) recordMissedWrite(nodeId, result, { projectId, startedAt });
    return;
  }
  const isHere = openDocument.node(nodeId) !== undefined;
  if (!isHere) remember(nodeId, patch);
  // Undo may bring the node back later: a result that is called a success waits for it.
  updateNodeData(nodeId, isHere ? patch : { ...patch, status: patch.status ?? 'success' }, isStep);
}

export const failNode = (nodeId: string, errorMessage: string) =>
  settleNode(nodeId, { status: 'error', errorMessage });

/** Takes away a node whose medium never came, as if it hadn't been made. */
export function discardNode(nodeId: string): void {
  const projectId = leftImportProject(nodeId);
  if (projectId) {
    // The node will say that its import didn't end.
    endLeftImport(projectId, nodeId);
    return;
  }
  remember(nodeId, 'discarded');
  undoRouter.forgetNode(nodeId);
  removeNode(nodeId);
}

export function reportImportProgress(nodeId: string, importProgress: number): void {
  const data = openDocument.node(nodeId)?.data;
  const isNews = data?.status === 'loading' && data.importProgress !== importProgress;
  if (isNews && Number.isFinite(importProgress)) updateNodeData(nodeId, { importProgress });
}

/** Object URLs, by their nodes: one in a node's data would be stored, and end with the page. */
const onTheirWay = new Map<string, string>();

/** Reading a larger picture into an element would hold the page, and decoding it would slow its way to the disk. */
const mostShownBytes = 8_000_000;

/** The picture that a node shows while it is being stored as a file. */
export const pictureOnItsWay = (nodeId: string): string | undefined => onTheirWay.get(nodeId);

export async function storePictureOf(
  nodeId: string,
  image: Blob,
  place: Parameters<typeof persistImageBlob>[1],
): Promise<SavedImage> {
  const url = URL.createObjectURL(image);
  if (image.size <= mostShownBytes) onTheirWay.set(nodeId, url);
  try {
    return await persistImageBlob(image, place);
  } finally {
    onTheirWay.delete(nodeId);
    URL.revokeObjectURL(url);
  }
}
