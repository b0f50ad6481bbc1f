import { type CanvasNode, isContent } from '@/canvas/model/records';
import { readTemplateProvenance } from '@/canvas/model/templateProvenance';
import { failedAt } from '@/common/errors';
import { useConsoleOptionSources } from '@/console/options/sources/optionSources';
import type { RecipeChain as LibraryChain, LocalRecipe, LocalRecipeRequest } from '@/library/recipes/records';
import { persistLibraryMedia, type StoredMediaKind } from '@/storage/assets/persistMedia';
import { recipeFolderStore } from '@/storage/library/folders/folderRegistry';
import { followFetchedMedia, moveChainMedia } from '../chain/chainMedia';
import type { ChainNode, RecipeChain } from '../chain/records';
import { serializeChain } from '../chain/serializeChain';
import { fileRecipe } from './fileRecipe';
import { recipeStore } from './recipeStore';

interface Deps {
  materialize(url: string, kind: StoredMediaKind): Promise<string>;
  store: Pick<typeof recipeStore, 'addLocal'>;
  folders: Pick<typeof recipeFolderStore, 'moveAssetsToCustomCategory' | 'assignAssetToFolder'>;
}

const services: Deps = { materialize: persistLibraryMedia, store: recipeStore, folders: recipeFolderStore };

const contentOf = (node: CanvasNode | undefined) => (node && isContent(node) ? node.data : {});

function withoutSources(node: CanvasNode): CanvasNode {
  if (!isContent(node)) return node;
  const { refImages, references, refNodeIds, mentionedAssets, ...data } = node.data;
  return { ...node, data };
}

/** What a node was made with goes on to earn its author's share. */
function withProvenance(node: ChainNode, live: CanvasNode | undefined): ChainNode {
  const data = contentOf(live);
  const provenance = readTemplateProvenance(data);
  const ids = data.mktTemplateIds;
  return {
    ...node,
    data: {
      ...node.data,
      ...(provenance && { fromTemplate: true, ...provenance }),
      ...(Array.isArray(ids) && ids.length > 0 && { mktTemplateIds: [...ids] }),
    },
  };
}

function lookOf({
  nodes,
  rootNodeId,
}: RecipeChain): Pick<LocalRecipe, 'mode' | 'coverUrl' | 'paramsSummary'> {
  const data = nodes.find(({ id }) => id === rootNodeId)?.data ?? {};
  const { video, audio, image = data.output?.images?.[0] } = data.output ?? {};
  const summary = data.paramsSummary ? String(data.paramsSummary) : null;
  if (video) return { mode: 'video', coverUrl: video, paramsSummary: summary };
  if (audio) return { mode: 'audio', coverUrl: audio, paramsSummary: summary };
  if (image) return { mode: 'image', coverUrl: image, paramsSummary: summary };
  const text = String(data.prompt || data.originalPrompt || '').trim();
  return { mode: 'prompt', coverUrl: null, paramsSummary: text.slice(0, 60) || summary };
}

/** Keeps a node, with what feeds it, for use in any project, also without a network. */
export async function saveNodeAsLocalRecipe(
  { nodeId, nodes, connections, name, pinyinPrefix, target, rootOnly }: LocalRecipeRequest,
  { materialize, store, folders }: Deps = services,
): Promise<LocalRecipe> {
  const root = nodes.find(({ id }) => id === nodeId);
  const isAlone = rootOnly && root;
  const { mergedPrompts: prompts } = useConsoleOptionSources.getState();
  const serialized = isAlone
    ? serializeChain(nodeId, [withoutSources(root)], [], { prompts })
    : serializeChain(nodeId, nodes, connections, { prompts });
  const byId = new Map(nodes.map(node => [node.id, node]));
  const marked = { ...serialized, nodes: serialized.nodes.map(one => withProvenance(one, byId.get(one.id))) };
  // Links expire.
  const chain = await moveChainMedia(followFetchedMedia(marked, nodes), materialize).catch(error => {
    throw failedAt('配方媒体落盘失败', error);
  });
  const recipe = await store.addLocal({
    name,
    pinyinPrefix,
    category: target.kind === 'category' ? target.id : '其他',
    ...lookOf(chain),
    chain: chain as unknown as LibraryChain,
    provenance: readTemplateProvenance(contentOf(root)),
  });
  fileRecipe(recipe.id, target, folders);
  return recipe;
}
