import { oncePer } from '@/common/oncePer';
import type { CanvasNode, CanvasNodeData } from '../records';
import type { MediaKind, NodeOriginality, OriginalityChannel, OriginalityOrigin } from './records';

/** Stands for "n:" and the id of the node that holds the record. */
const ownKey = 'n:';

type MaybeOriginality = Partial<NodeOriginality> | undefined;

/** The medium that a node counts as in the ledger, if it holds any. */
export function ledgerMediaKind(data: CanvasNodeData): MediaKind | null {
  if (data.video) return 'video';
  if (data.audio) return 'audio';
  if (data.image || data.images?.some(Boolean)) return 'image';
  return null;
}

function storedRecord(data: CanvasNodeData): NodeOriginality | null {
  const record = data.originality as MaybeOriginality;
  const isComplete = record?.origin && record.kind && record.channel && record.ledgerKey;
  return isComplete ? (record as NodeOriginality) : null;
}

/** Guesses the origin of nodes that were made before records were kept. */
function guessedOrigin(data: CanvasNodeData): Pick<NodeOriginality, 'origin' | 'channel'> {
  if (data.apiModel === 'Asset') return { origin: 'external', channel: 'asset-library' };
  if (data.fromTemplate === true) return { origin: 'external', channel: 'plaza' };
  if (data.apiModel || data.modelName) return { origin: 'generated', channel: 'generate' };
  return { origin: 'external', channel: 'upload' };
}

function resolveData(data: CanvasNodeData, nodeId: string): NodeOriginality | null {
  const kind = ledgerMediaKind(data);
  if (!kind) return null;
  const stored = storedRecord(data);
  if (stored && stored.ledgerKey !== ownKey) return stored;
  if (!nodeId) return null;
  return { ...(stored ?? { ...guessedOrigin(data), kind }), ledgerKey: ownKey + nodeId };
}

/** A node's record; for a node without one, what its data tell. Nothing for a node without media. */
export const resolveNodeOriginality = oncePer((node: CanvasNode): NodeOriginality | null =>
  node.type === 'group' ? null : resolveData(node.data, node.id),
);

const isEdit = (record: NodeOriginality | null) => record?.isEdit || record?.channel === 'local-edit';

/** Whether a node shows what was made here out of another medium, of which it may cover or cut away something. */
export const isLocalEdit = (node: CanvasNode): boolean => Boolean(isEdit(resolveNodeOriginality(node)));

/** The record of a medium that was copied to another project. */
export const originalityElsewhere = (record: NodeOriginality): NodeOriginality => ({
  ...record,
  channel: 'cross-project',
  ...(isEdit(record) && { isEdit: true }),
});

/** A record for media that are put into a node. Nothing for data without media. */
export function makeOriginality(
  origin: OriginalityOrigin,
  channel: OriginalityChannel,
  data: CanvasNodeData,
  nodeId = '',
): NodeOriginality | null {
  const kind = ledgerMediaKind(data);
  return kind && { origin, kind, channel, ledgerKey: ownKey + nodeId };
}

function withOriginality(data: CanvasNodeData, originality: NodeOriginality | null): CanvasNodeData {
  return originality ? { ...data, originality } : data;
}

/** Marks media that the user brought in: uploaded, pasted, dragged in or taken from the library. */
export function tagOriginalityChannel(channel: OriginalityChannel, data: CanvasNodeData): CanvasNodeData {
  return withOriginality(data, makeOriginality('external', channel, data));
}

/** Marks media placed from a library item or a recipe. However often it is placed, the source counts once. */
export function originalityAtCreation(
  data: CanvasNodeData,
  sourceKey: string,
  nodeId?: string,
): CanvasNodeData {
  const record = makeOriginality('external', 'asset-library', data, nodeId);
  return withOriginality(data, record && sourceKey ? { ...record, ledgerKey: `s:${sourceKey}` } : record);
}

/** The record of a medium made here from other nodes: a slice, a crop, joined audio. It counts on neither side. */
export function originalityFromSources(
  sources: readonly CanvasNode[],
  data: CanvasNodeData,
  nodeId: string,
): NodeOriginality | null {
  const isGenerated =
    sources.length > 0 && sources.every(source => resolveNodeOriginality(source)?.origin === 'generated');
  return makeOriginality(isGenerated ? 'generated' : 'external', 'local-edit', data, nodeId);
}

export function originalityFromSource(
  source: CanvasNode | undefined,
  data: CanvasNodeData,
  nodeId: string,
): NodeOriginality | null {
  return originalityFromSources(source ? [source] : [], data, nodeId);
}

/**
 * The record of media that a run adds to a node. A node that held something from outside keeps that entry in the
 * ledger, and the run counts beside it.
 */
export function originalityForAddedImage(
  data: CanvasNodeData,
  nodeId: string,
  startedAt: number,
): NodeOriginality | null {
  const record = makeOriginality('generated', 'generate', data, nodeId);
  const earlier = storedRecord(data);
  if (!record || !earlier) return record;
  const { origin, channel, ledgerKey } = earlier;
  const isFromRun = origin === 'generated' && channel === 'generate';
  if (!isFromRun) return { ...record, ledgerKey: `${record.ledgerKey}:${startedAt}` };
  // A copy still carries the key of the node that it was made from. What it makes itself is its own.
  return ledgerKey.startsWith(record.ledgerKey) ? { ...record, ledgerKey } : record;
}

/**
 * The record that a node lacks once its media have moved into files; nothing when it has one. With it stored, copies
 * of the node share its entry.
 */
export function originalityAfterPersist(nodeId: string, data: CanvasNodeData): NodeOriginality | null {
  const record = resolveData(data, nodeId);
  return record === data.originality ? null : record;
}
