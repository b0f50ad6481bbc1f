import { isSourceEditTask } from '@/canvas/model/newNodeData';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import { mediaKindLabels } from '@/common/mediaTypes';
import { getCatalogModel } from '../../catalogue/modelCatalog';
import type { RunReferences } from '../../plan/record';
import type { NumberedReferences } from '../../plan/words';
import type { RunNodeData } from '../../records';
import { isSamePicture } from '../../results/samePicture';
import { contextOfModel, getModelAcceptedKinds } from '../../rules/referenceLimits';
import { collectRegenerateAudioSources } from '../references/audioSources';
import { collectNodeReferences } from '../references/collectReferences';
import type { ImageReference, MediaEntry } from '../references/records';
import {
  mergeUpstreamReferences,
  refreshReferenceImages,
  refreshUrlsFromNodes,
  traceConnections,
} from '../references/refreshReferences';

export interface RerunReferences extends RunReferences {
  /** The references that are gone and those that have come, as the user reads them. */
  lost: string[];
  gained: string[];
}

interface Rerun {
  nodeId: string;
  recipe: RunNodeData;
  nodes: readonly CanvasNode[];
  connections: readonly CanvasConnection[];
}

/** Nodes of earlier versions kept only the addresses. */
function storedImages({ references, refImages = [], refNodeIds = [] }: RunNodeData): ImageReference[] {
  if (references?.length) return references.filter(reference => reference?.imageUrl);
  const nodeIds = refNodeIds.length === refImages.length ? refNodeIds : [];
  return refImages.map((imageUrl, index) =>
    nodeIds[index]
      ? { source: 'canvas-node', imageUrl, nodeId: nodeIds[index] }
      : { source: 'asset', imageUrl },
  );
}

const storedMedia = (urls: readonly string[] = [], nodeIds: readonly string[] = []): MediaEntry[] =>
  urls.map((url, index) => ({ url, nodeId: nodeIds[index] }));

/** The references of the last run, in the order in which its words count them. */
export const storedReferences = (recipe: RunNodeData): NumberedReferences => ({
  images: storedImages(recipe),
  videos: storedMedia(recipe.refVideos, recipe.refVideoNodeIds),
  audios: storedMedia(recipe.refAudios, recipe.refAudioNodeIds),
});

/** The references of a rerun: the stored ones as the canvas has them now. */
export function collectRerunReferences({ nodeId, recipe, nodes, connections }: Rerun): RerunReferences {
  const { mode, apiModel: modelId, sunoMode } = recipe;
  const audioSources = collectRegenerateAudioSources({
    mode,
    modelId,
    sunoMode,
    targetNodeId: nodeId,
    nodes,
    edges: connections,
  });
  const notices = { lost: [] as string[], gained: [] as string[] };
  if (mode === 'TEXT' || mode === 'AUDIO')
    return { images: [], videos: [], audios: [], audioSources, ...notices };

  const model = getCatalogModel(modelId);
  const accepted = model && getModelAcceptedKinds(model.capabilities, contextOfModel(model));
  const foldStacks = { maxImages: model?.config.maxReferenceImages };
  const upstream = collectNodeReferences(nodeId, nodes, connections, { foldStacks });
  const context = traceConnections(nodeId, nodes, connections);

  function sync<Item extends { nodeId?: string }>(
    kind: keyof typeof mediaKindLabels,
    stored: { items: Item[]; dropped: number },
    connected: Item[],
  ): Item[] {
    const offered = accepted?.[kind] ? connected : [];
    const { items, disconnected, added } = mergeUpstreamReferences(
      stored.items,
      offered,
      item => item.nodeId,
      context,
      { canvasFirst: kind !== 'image' },
    );
    const unit = kind === 'image' ? '张' : '段';
    const word = mediaKindLabels[kind];
    const gone = disconnected + stored.dropped;
    if (gone > 0) notices.lost.push(`${gone} ${unit}${word}已断开连线，本次不再引用`);
    if (added > 0) notices.gained.push(`已加入 ${added} ${unit}新连上的${word}`);
    return items;
  }

  function syncUrlsWithUpstream(key: 'video' | 'audio'): MediaEntry[] {
    const [list, idList] =
      key === 'video'
        ? (['refVideos', 'refVideoNodeIds'] as const)
        : (['refAudios', 'refAudioNodeIds'] as const);
    const { entries, dropped } = refreshUrlsFromNodes({
      urls: recipe[list] ?? [],
      nodeIds: recipe[idList] ?? [],
      nodes,
      key,
    });
    // A clip that was cut for the task stands for the connected video that it came from.
    const usesClip =
      key === 'video' && isSourceEditTask(recipe.taskType) && entries.some(entry => !entry.nodeId);
    const connected = upstream[list].map(
      (url, index): MediaEntry => ({ url, nodeId: upstream[idList][index] }),
    );
    return sync(key, { items: entries, dropped }, usesClip ? [] : connected);
  }

  const { references, dropped } = refreshReferenceImages(storedImages(recipe), nodes);
  // Another node may show a picture that is sent already, or take the place of one that was disconnected.
  const sent = references.filter(({ nodeId: id }) => !id || context.has(id));
  const others = upstream.references.filter(
    ({ imageUrl }) => !sent.some(image => isSamePicture(image.imageUrl, imageUrl)),
  );
  return {
    images: sync('image', { items: references, dropped: dropped.length }, others),
    videos: syncUrlsWithUpstream('video'),
    audios: syncUrlsWithUpstream('audio'),
    audioSources,
    ...notices,
  };
}
