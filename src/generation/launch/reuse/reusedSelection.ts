import { nodesById } from '@/canvas/model/nodeIndex';
import { recordedNodeIds } from '@/canvas/model/recordedReferences';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { distinctIds } from '../../prompt/templateIds';
import { isSamePicture } from '../../results/samePicture';
import type { ReusedRecipe } from '../events';

const log = createLog('一键复用');

export interface ReferenceSelection {
  nodeId: string;
  selectedImageIndex?: number;
}

const validReferences = ({ references = [] }: ReusedRecipe) =>
  references.filter(item => item?.imageUrl && (item.source === 'canvas-node' || item.source === 'asset'));

const canvasReferences = (recipe: ReusedRecipe) =>
  validReferences(recipe).filter(({ source }) => source === 'canvas-node');

export const hasReusedReferences = (recipe: ReusedRecipe): boolean =>
  [
    validReferences(recipe),
    recipe.refImages,
    recipe.refVideos,
    recipe.refAudios,
    recordedNodeIds(recipe),
  ].some(list => list?.length);

/** The media of a recipe that came from the canvas. Those from the library return with their mentions. */
function collectReuseMediaUrls(recipe: ReusedRecipe) {
  const fromLibrary = (recipe.mentionedAssets ?? [])
    .filter(({ source }) => source !== 'canvas-node-image')
    .flatMap(({ imageUrl, videoUrl, audioUrl }) => [imageUrl, videoUrl, audioUrl]);
  const fromCanvas = (urls: readonly string[] = []) => urls.filter(url => url && !fromLibrary.includes(url));
  const hasItems = validReferences(recipe).length > 0;
  return {
    images: fromCanvas(
      hasItems ? canvasReferences(recipe).map(({ imageUrl }) => imageUrl) : recipe.refImages,
    ),
    videos: fromCanvas(recipe.refVideos),
    audios: fromCanvas(recipe.refAudios),
  };
}

/** The nodes that a recipe drew on, in its order. Where one is gone, another that holds the same medium stands in. */
export function findReusedSelection(
  recipe: ReusedRecipe,
  nodes: readonly CanvasNode[],
): ReferenceSelection[] {
  const references = canvasReferences(recipe);
  const named = distinctIds(recordedNodeIds({ ...recipe, references }), recipe.promptSourceNodeIds);
  // The named nodes come first: a copy of one of them must not be selected beside it.
  const searchOrder = [
    ...named.flatMap(id => nodesById(nodes).get(id) ?? []),
    ...nodes.toSorted((a, b) => Number(Boolean(a.selected)) - Number(Boolean(b.selected))),
  ].filter(isContent);
  const { images, videos, audios } = collectReuseMediaUrls(recipe);

  const slots = new Map<string, number | undefined>();
  function select(nodeId: string | undefined, slot = -1) {
    if (nodeId && nodesById(nodes).has(nodeId))
      slots.set(nodeId, slots.get(nodeId) ?? (slot < 0 ? undefined : slot));
  }
  for (const id of named) select(id);
  for (const { nodeId, imageIndex } of references) select(nodeId, imageIndex);
  for (const url of images) {
    const isIt = (other: string | undefined) => isSamePicture(other, url);
    const node = searchOrder.find(({ data }) => (data.image ? isIt(data.image) : data.images?.some(isIt)));
    select(node?.id, node?.data.images?.findIndex(isIt));
  }
  for (const url of videos) select(searchOrder.find(({ data }) => data.video === url)?.id);
  for (const url of audios) select(searchOrder.find(({ data }) => data.audio === url)?.id);

  if (slots.size === 0 && named.length > 0) log.info('未找到有效的参考节点或匹配的参考媒体');
  else if (slots.size === 0 && images.length > 0) log.info('未找到匹配的参考图节点');
  return [...slots].map(([nodeId, selectedImageIndex]) => ({ nodeId, selectedImageIndex }));
}
