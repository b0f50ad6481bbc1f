import { withoutUndefined } from '../nodeData';
import type { CanvasNodeData } from '../records';
import { remapWorkbenchNodes } from '../workbenchFields';

/** Old node id → id of its copy. */
export type IdMap = ReadonlyMap<string, string>;

/** The data of an old node by its id. */
export type DataLookup = (nodeId: string) => CanvasNodeData | undefined;

/** Lists of node ids, each with the lists that hold an entry for each of its ids. */
const referenceLists = [
  { ids: 'refNodeIds', aligned: [] },
  { ids: 'refVideoNodeIds', aligned: ['refVideos'] },
  { ids: 'refAudioNodeIds', aligned: ['refAudios'] },
] as const;

/** Lists whose companions leave out nodes without the value, with the field that the value comes from. */
const sourceLists = [
  { ids: 'audioSourceNodeIds', values: { audioSourceUrls: 'audio', audioSourceTrackIds: 'audioTrackId' } },
  { ids: 'imageSourceNodeIds', values: { imageSourceUrls: 'image' } },
] as const;

/** The hosted addresses of the last run: without one of its references they are another run's. */
const hostedReferences = {
  apiRefImages: undefined,
  apiReferenceNames: undefined,
  apiRefVideos: undefined,
  apiRefAudios: undefined,
  apiRefChannel: undefined,
};

function filled<Item>(list: Item[]): Item[] | undefined {
  return list.length > 0 ? list : undefined;
}

/** Node data whose references point to the copies. References to nodes that weren't copied are forgotten. */
export function remapNodeReferences(data: CanvasNodeData, idMap: IdMap, lookup?: DataLookup): CanvasNodeData {
  const next: CanvasNodeData = { ...remapWorkbenchNodes(data, idMap) };
  let hasLost = false;

  function remapEntries<Entry extends { nodeId?: string }>(entries: readonly Entry[]): Entry[] {
    return entries.flatMap(entry => {
      if (!entry.nodeId) return entry;
      const nodeId = idMap.get(entry.nodeId);
      if (nodeId) return { ...entry, nodeId };
      hasLost = true;
      return [];
    });
  }

  function remapIds(ids: readonly string[]): string[] {
    const known = ids.flatMap(id => idMap.get(id) ?? []);
    if (known.length < ids.length) hasLost = true;
    return known;
  }

  if (data.references) {
    const references = remapEntries(data.references);
    next.references = filled(references);
    if (hasLost) {
      next.refImages = filled(references.flatMap(({ imageUrl }) => imageUrl ?? []));
      next.refImage = next.refImages?.[0];
    }
  }

  for (const { ids: field, aligned } of referenceLists) {
    const ids = data[field];
    if (!ids) continue;
    next[field] = filled(remapIds(ids));
    for (const companion of aligned) {
      next[companion] = data[companion]?.filter(
        (_, index) => index >= ids.length || idMap.has(ids[index] ?? ''),
      );
    }
  }
  if (!next.references && data.refNodeIds && next.refNodeIds?.length !== data.refNodeIds.length) {
    next.refImages = undefined;
    next.refImage = undefined;
  }

  for (const { ids: field, values } of sourceLists) {
    const ids = data[field];
    if (!ids) continue;
    next[field] = filled(remapIds(ids));
    if (next[field]?.length === ids.length) continue;
    for (const [companion, source] of Object.entries(values)) {
      const list = data[companion] as string[] | undefined;
      if (list) next[companion] = filled(keepValues(list, ids, idMap, id => lookup?.(id)?.[source]));
    }
  }

  if (data.mentionedAssets) next.mentionedAssets = filled(remapEntries(data.mentionedAssets));
  if (data.mentionedNodes) {
    const mentioned = Object.entries(data.mentionedNodes).map(([word, id]) => [word, idMap.get(id) ?? id]);
    next.mentionedNodes = Object.fromEntries(mentioned);
  }
  if (data.promptSourceNodeIds) {
    next.promptSourceNodeIds = data.promptSourceNodeIds.map(id => idMap.get(id) ?? id);
  }
  for (const field of ['reshootSourceNodeId', 'extendSourceNodeId'] as const) {
    const copyId = idMap.get(data[field] ?? '');
    if (copyId) next[field] = copyId;
  }
  return withoutUndefined(hasLost ? { ...next, ...hostedReferences } : next);
}

/** The values of the nodes that were copied: by their places, or read again where the lists don't match. */
function keepValues(
  list: readonly string[],
  ids: readonly string[],
  idMap: IdMap,
  readValue: (nodeId: string) => unknown,
): string[] {
  if (list.length === ids.length) return list.filter((_, index) => idMap.has(ids[index] as string));
  const values = ids.filter(id => idMap.has(id)).map(readValue);
  return values.filter((value): value is string => typeof value === 'string' && value !== '');
}
