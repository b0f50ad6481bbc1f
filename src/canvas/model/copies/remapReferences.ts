import { filledText } from '@/common/texts';
import { withoutUndefined } from '../nodeData';
import { clearedFields } from '../nodeFields';
import { withPresentIds } from '../places';
import { type ReferenceList, referenceLists } from '../recordedReferences';
import type { CanvasNodeData } from '../records';
import { withNodeIds } from '../withNodeIds';

/** Old node id → id of its copy. */
export type IdMap = ReadonlyMap<string, string>;

/** The data of an old node by its id. */
export type DataLookup = (nodeId: string) => CanvasNodeData | undefined;

/** The hosted addresses of the last run: without one of its references they are another run's. */
const hostedReferences = clearedFields('sent');

function filled<Item>(list: readonly Item[]): Item[] | undefined {
  return list.length > 0 ? [...list] : undefined;
}

/**
 * Node data whose references point to the copies. A run's references to nodes that weren't copied are forgotten; words that
 * mention one go on meaning it, or what has taken its place.
 */
export function remapNodeReferences(data: CanvasNodeData, idMap: IdMap, lookup?: DataLookup): CanvasNodeData {
  const next = withPresentIds(data);
  let hasLost = false;

  function keep<Item>(items: readonly Item[], idOf: (item: Item) => string | undefined): Item[] | undefined {
    const kept = items.filter(item => !idOf(item) || idMap.has(idOf(item) as string));
    if (kept.length < items.length) hasLost = true;
    return filled(kept);
  }

  if (data.references) {
    next.references = keep(data.references, ({ nodeId }) => nodeId);
    if (hasLost) {
      next.refImages = filled((next.references ?? []).flatMap(({ imageUrl }) => imageUrl ?? []));
      next.refImage = next.refImages?.[0];
    }
  }
  for (const [field, media] of Object.entries(referenceLists) as [ReferenceList, Record<string, string>][]) {
    const ids = data[field];
    if (!ids) continue;
    next[field] = keep(ids, id => id);
    if (next[field]?.length === ids.length) continue;
    for (const [name, source] of Object.entries(media)) {
      const list = data[name] as string[] | undefined;
      if (list) next[name] = filled(keepValues(list, ids, idMap, id => lookup?.(id)?.[source]));
    }
  }
  if (!next.references && data.refNodeIds && next.refNodeIds?.length !== data.refNodeIds.length) {
    next.refImages = undefined;
    next.refImage = undefined;
  }
  if (data.mentionedAssets) next.mentionedAssets = keep(data.mentionedAssets, ({ nodeId }) => nodeId);
  return withNodeIds(withoutUndefined(hasLost ? { ...next, ...hostedReferences } : next), idMap);
}

/** The media of the nodes that were copied, and those of none: by their places, or read again where some were left out. */
function keepValues(
  list: readonly string[],
  ids: readonly string[],
  idMap: IdMap,
  readValue: (nodeId: string) => unknown,
): string[] {
  if (list.length >= ids.length)
    return list.filter((_, index) => idMap.has(ids[index] ?? '') || index >= ids.length);
  return ids.flatMap(id => (idMap.has(id) ? (filledText(readValue(id)) ?? []) : []));
}
