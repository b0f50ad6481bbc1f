import { getNodeMediaKind } from '@/canvas/model/nodeMedia';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import type { RecipeServices } from '@/library/recipes/records';
import { recipeStore } from './recipeStore';

/** What the library does with recipes. Chains are read and written by code that loads at the first use. */
export const recipeServices: RecipeServices = {
  recipeStore,
  async fetchTemplateChain(templateId) {
    const { chain, author } = await (await import('../requests/content')).fetchGatedContent(templateId);
    return {
      chain: chain as unknown as Awaited<ReturnType<RecipeServices['fetchTemplateChain']>>['chain'],
      author,
    };
  },
  onInstantiateTemplate: async (chain, author, templateId) =>
    (await import('./placeTemplate')).placeTemplate(chain, author, templateId),
  /** Tools write what they have done into the prompt of a frame, a capture or a cut piece: no model made those. */
  canSaveAsRecipe: (node: CanvasNode) =>
    isContent(node) &&
    Boolean(node.data.apiModel || !getNodeMediaKind(node.data)) &&
    Boolean(node.data.prompt?.trim() || node.data.originalPrompt?.trim() || node.data.refImages?.length),
  saveNodeAsLocalRecipe: async request =>
    (await import('./saveNodeAsLocalRecipe')).saveNodeAsLocalRecipe(request),
};
