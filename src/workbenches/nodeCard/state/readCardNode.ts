import { nodeIdOfImageKey } from '@/canvas/model/mentions/canvasItems';
import { boundPattern, readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { isUsableText } from '@/canvas/model/nodeContent';
import {
  type CanvasConnection,
  type CanvasNode,
  type CanvasNodeData,
  type CardAsset,
  type FocusCrop,
  isContent,
} from '@/canvas/model/records';
import { knowsItsSource } from '@/canvas/nodes/focus/cropHint';
import { runRecordOf } from '@/canvas/nodes/run/runFacts';
import {
  type CatalogModel,
  generateModelsFromConfig,
  getCatalogModel,
} from '@/generation/catalogue/modelCatalog';
import { listOfferedModels } from '@/generation/catalogue/offeredModels';
import { collectNodeReferences, connectedSourceIds } from '@/generation/launch/references/collectReferences';
import type { ImageReference } from '@/generation/launch/references/records';
import { followMentionedNodes } from '@/generation/prompt/mentionedNodes';
import { listReferenceMentionCandidates } from '@/generation/prompt/workbenchMentions';
import { readNodePromptText, readWorkbenchExtras } from '@/generation/prompt/workbenchPrompt';
import { getNodeMode, getPinnedTaskType, rankModelsForMode } from '@/generation/rules/nodeModels';
import {
  type AcceptedKinds,
  contextOfModel,
  getModelAcceptedKinds,
} from '@/generation/rules/referenceLimits';
import type { CardNode } from '../records';

type ImageSources = Pick<CardNode, 'refs' | 'assetRefs' | 'focusCrops'>;

/** The console binds a mention to the picture's node. The card has a name of its own for that. */
const withCardNames = (prompt: string, items: CardNode['mentionItems']): string =>
  prompt.replace(boundPattern, (bound: string, _name: string, id: string) => {
    const nodeId = nodeIdOfImageKey(id);
    const item = nodeId && items.find(item => item.nodeId === nodeId);
    return item ? `@${item.name}` : bound;
  });

/** A text node's `prompt` is its content, which a run gets anyway: it is no wish of the user's. */
export function cardPromptOf(data: CanvasNodeData, mentionItems: CardNode['mentionItems']): string {
  const isText = getNodeMode(data) === 'TEXT';
  const typed = readNodePromptText(isText ? { ...data, prompt: undefined } : data);
  const prompt = readablePromptText(withCardNames(typed, mentionItems));
  return followMentionedNodes(prompt, data.mentionedNodes, mentionItems);
}

export const kindsTakenBy = (model: CatalogModel | undefined): AcceptedKinds =>
  getModelAcceptedKinds(model?.capabilities, model ? contextOfModel(model) : { selectedModelId: '' });

function imagesOfCrop(crop: FocusCrop): ImageReference[] {
  const { imageUrl, displayName } = crop;
  const region: ImageReference = { source: 'asset', imageUrl, displayName };
  if (!knowsItsSource(crop)) return [region];
  const whole = {
    nodeId: crop.sourceNodeId,
    imageUrl: crop.sourceImageUrl,
    displayName: `${displayName}（原图）`,
  };
  return [{ source: 'canvas-node', ...whole }, region];
}

/** In the order in which a run sends them: crops, library images, connected images. */
export const listImages = ({ focusCrops, assetRefs, refs }: ImageSources): ImageReference[] => [
  ...focusCrops.flatMap(imagesOfCrop),
  ...assetRefs.map((asset): ImageReference => ({ source: 'asset', ...asset })),
  ...refs.references,
];

export const countAll = (sources: ImageSources): CardNode['counts'] => ({
  image: listImages(sources).length,
  video: sources.refs.refVideos.length,
  audio: sources.refs.refAudios.length,
});

/** The library images that the prompt mentions: those that the card took in, or else those of the node's run. */
function cardAssetsOf(data: CanvasNodeData): CardAsset[] {
  if (data.cardAssets) return data.cardAssets;
  const prompt = readNodePromptText(data);
  return (runRecordOf(data).references ?? []).flatMap(({ source, assetId, imageUrl, ...names }) => {
    const displayName = names.mentionName ?? names.displayName;
    const isMentioned = source === 'asset' && displayName && prompt.includes(`@${displayName}`);
    return assetId && isMentioned ? { assetId, imageUrl, displayName } : [];
  });
}

const textOf = (value: unknown) => (isUsableText(value) ? value : undefined);

function clipOf(data: CanvasNodeData, nodes: readonly CanvasNode[]): CardNode['clip'] {
  const { workbenchTaskType: task, reshootSourceVideo, extendSourceVideo } = data;
  if (task === 'VIDEO_EDIT' && reshootSourceVideo)
    return {
      kind: 'reshoot',
      url: textOf(data.reshootClip),
      source: reshootSourceVideo,
      sourceNodeId: textOf(data.reshootSourceNodeId),
      sourceName: undefined,
      range: data.reshootClipRange,
    };
  if (task !== 'VIDEO_EXTEND' || !extendSourceVideo) return undefined;
  const sourceNodeId = textOf(data.extendSourceNodeId);
  const source = nodes.find(({ id }) => id === sourceNodeId);
  return {
    kind: 'extend',
    url: textOf(data.extendClip),
    source: extendSourceVideo,
    sourceNodeId,
    sourceName: (source && isContent(source) && source.data.name?.trim()) || data.extendSourceName,
    range: data.extendClipRange,
  };
}

export function readCardNode(sources: {
  nodeId: string;
  data: CanvasNodeData;
  nodes: readonly CanvasNode[];
  connections: readonly CanvasConnection[];
}): CardNode {
  const { nodeId, data, nodes, connections } = sources;
  const [assetRefs, focusCrops] = [cardAssetsOf(data), data.cardCrops ?? []];
  const mode = getNodeMode(data);
  const pinnedTaskType = getPinnedTaskType(data);
  const models =
    mode === 'TEXT'
      ? listOfferedModels('parlo', mode)
      : rankModelsForMode(mode, generateModelsFromConfig(), { pinnedTaskType });
  const ownId = getCatalogModel(data.workbenchModel || data.apiModel)?.id;
  const model = models.find(({ id }) => id === ownId) ?? models[0];

  const clip = clipOf(data, nodes);
  const collected = collectNodeReferences(nodeId, nodes, connections, {
    skipSourceNodeId: clip?.sourceNodeId,
    foldStacks: { maxImages: model?.config.maxReferenceImages },
  });
  const refs = {
    ...collected,
    references: collected.references.filter(
      image => !focusCrops.some(crop => crop.sourceNodeId === image.nodeId),
    ),
    ...(clip && { refVideos: clip.url ? [clip.url] : [], refVideoNodeIds: [], refVideoPosters: [] }),
  };
  const [all, takes] = [countAll({ refs, assetRefs, focusCrops }), kindsTakenBy(model)];
  const { prefixPrompt, suffixPrompt, ...looks } = readWorkbenchExtras(data);
  return {
    mode,
    models,
    model,
    pinnedTaskType,
    clip,
    refs,
    assetRefs,
    focusCrops,
    choices: { ...looks, prefixSuffix: { prefixPrompt, suffixPrompt } },
    incomingSources: connectedSourceIds(nodeId, connections),
    mentionItems: listReferenceMentionCandidates(
      refs,
      assetRefs.map(({ displayName }) => displayName),
    ).filter(({ kind }) => takes[kind]),
    counts: {
      image: takes.image ? all.image : 0,
      video: takes.video ? all.video : 0,
      audio: takes.audio ? all.audio : 0,
    },
  };
}
