import { primaryMediaFields } from '@/canvas/model/nodeFields';
import { originalityAfterPersist } from '@/canvas/model/originality/nodeOriginality';
import type { CanvasConnection, CanvasNode, CanvasNodeData, ContentNode } from '@/canvas/model/records';
import { mapWithLimit } from '@/common/async';
import { createLog } from '@/common/log';
import { mapInSlices } from '@/common/yieldToPage';
import { estimateProjectSize, type LargeField } from '@/storage/projects/sizeEstimate';
import { cleanForStorage, type FileOfMedium, isEmbeddedMedia } from './cleanValue';
import type { PersistEmbeddedMedia, PersistedMedia } from './embeddedMedia';

const log = createLog('projectPersistence');

export interface PreparedProject {
  nodes: CanvasNode[];
  connections: CanvasConnection[];
  /** Something had to be changed before it can be stored. */
  changed: boolean;
  /** How many embedded media have become files. */
  migratedMediaCount: number;
  /** The migrated media by their data URLs. */
  base64ToPersistedMedia: ReadonlyMap<string, PersistedMedia>;
  getSizeEstimate(): { totalBytes: number; largestFields: LargeField[] };
}

/** What the canvas, the node-graph kit and running generations keep in a node while it is on screen. */
const transientNodeFields = ['dragging', 'positionAbsolute', 'selected', 'measured'];
const transientDataFields = ['mediaUrlPrefix', 'videoUrlPrefix', 'remoteGenerating', 'onToggleCollapse'];

function without<Value extends object>(value: Value, fields: readonly string[]): Value {
  if (!fields.some(field => Object.hasOwn(value, field))) return value;
  return Object.fromEntries(Object.entries(value).filter(([key]) => !fields.includes(key))) as Value;
}

const isAddress = (value: unknown): value is string =>
  typeof value === 'string' && /^(asset:|https?:\/\/|data:)/.test(value);

/**
 * Drops what is no address from a node's pictures; the chosen one stays chosen. While a run is under way each place
 * belongs to one of its results, so all places stay.
 */
function cleanImages(data: CanvasNodeData): CanvasNodeData {
  const { images, selectedImageIndex: chosen, status } = data;
  if (!Array.isArray(images)) return data;
  if (status === 'loading' || data.slotsPending) {
    const isClean = images.every(image => image === '' || isAddress(image));
    return isClean ? data : { ...data, images: images.map(image => (isAddress(image) ? image : '')) };
  }
  const kept = images.filter(isAddress);
  if (kept.length === images.length) return data;
  if (typeof chosen !== 'number') return { ...data, images: kept };
  const place = images.slice(0, chosen).filter(isAddress).length;
  return { ...data, images: kept, selectedImageIndex: Math.max(0, Math.min(place, kept.length - 1)) };
}

/** Names the file of the node's own medium, when that has just become one. */
function linkMainMedium(before: CanvasNodeData, after: CanvasNodeData, fileOf: FileOfMedium): CanvasNodeData {
  const moved = primaryMediaFields.find(
    field => isEmbeddedMedia(before[field]) && after[field] !== before[field],
  );
  const file = moved && fileOf(before[moved] as string, moved);
  if (!file) return after;
  const { filePath, hash, assetId } = file;
  return { ...after, localFilePath: filePath, hash, ...(assetId && { assetId }) };
}

function cleanContent(node: ContentNode, fileOf: FileOfMedium): CanvasNodeData {
  const stored = typeof node.data === 'object' && node.data ? node.data : {};
  const cleaned = linkMainMedium(stored, cleanForStorage(stored, fileOf), fileOf);
  const originality = originalityAfterPersist(node.id, cleaned);
  return cleanImages(without(originality ? { ...cleaned, originality } : cleaned, transientDataFields));
}

function prepareNode(node: CanvasNode, fileOf: FileOfMedium): CanvasNode {
  const { data } = node;
  const cleaned = node.type === 'group' ? cleanForStorage(data ?? {}, fileOf) : cleanContent(node, fileOf);
  const isFolded = 'foldedInto' in cleaned || 'foldGroupOf' in cleaned;
  // Whether a folded card shows is found out anew whenever the project opens.
  const fields = isFolded ? [...transientNodeFields, 'hidden'] : transientNodeFields;
  const stored = without(node, fields);
  return cleaned === data ? stored : ({ ...stored, data: cleaned } as CanvasNode);
}

/**
 * Items that were prepared before. The canvas makes a new object for each change, so a save costs what is new since the
 * last one.
 */
const preparedItems = new WeakMap<object, object>();

/** Makes a canvas storable. Preparing what it answers changes nothing. */
export async function prepareProjectForSave(
  canvas: { nodes: CanvasNode[]; connections: CanvasConnection[] },
  persist: PersistEmbeddedMedia,
): Promise<PreparedProject> {
  const files = new Map<string, PersistedMedia>();
  /** Media that are no files yet, with the field in which each was met. */
  const embedded = new Map<string, string>();
  let isWaiting = false;

  function fileOf(dataUrl: string, field: string) {
    const file = files.get(dataUrl);
    if (!file) {
      isWaiting = true;
      embedded.set(dataUrl, field);
    }
    return file;
  }

  function prepareOnce<Item extends object>(item: Item, prepareItem: (item: Item) => Item): Item {
    const known = preparedItems.get(item);
    if (known) return known as Item;
    isWaiting = false;
    const prepared = prepareItem(item);
    if (!isWaiting) preparedItems.set(item, prepared).set(prepared, prepared);
    return prepared;
  }

  async function prepare() {
    const nodes = await mapInSlices(canvas.nodes, node => prepareOnce(node, () => prepareNode(node, fileOf)));
    const connections = await mapInSlices(canvas.connections, connection =>
      prepareOnce(connection, () => without(cleanForStorage(connection, fileOf), ['selected'])),
    );
    return { nodes, connections };
  }

  async function persistOne([dataUrl, field]: [string, string]) {
    try {
      const file = await persist(dataUrl);
      if (file) files.set(dataUrl, file);
    } catch (error) {
      log.error(`Failed to persist embedded media field "${field}":`, error);
    }
  }

  let prepared = await prepare();
  if (embedded.size > 0) {
    await mapWithLimit([...embedded], 4, persistOne);
    if (files.size > 0) prepared = await prepare();
  }
  const { nodes, connections } = prepared;
  return {
    nodes,
    connections,
    changed:
      nodes.some((node, index) => node !== canvas.nodes[index]) ||
      connections.some((connection, index) => connection !== canvas.connections[index]),
    migratedMediaCount: files.size,
    base64ToPersistedMedia: files,
    getSizeEstimate() {
      const largestFields: LargeField[] = [];
      const totalBytes = estimateProjectSize({ nodes, connections }, '$', largestFields, new Set());
      return { totalBytes, largestFields };
    },
  };
}
