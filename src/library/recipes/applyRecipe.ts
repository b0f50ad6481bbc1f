/*
 * Loads a recipe's chain, from the local store or from the plaza, and puts it on the canvas.
 * Loading turns failures of either source into a result with a message, so the details dialog and
 * `applyRecipe` can tell success by the presence of `chain` or `message`. Applying closes the
 * covering windows first, loads, checks that the project is still the same, and only then fills
 * the canvas.
 */
import { errorCode, errorMessage } from '@/common/errors';
import { getPromptOnlyTemplatePrompt } from '@/generation/launch/reuse/templatePrompt';
import { toast } from '@/kit/dialogs/toast';
import { trackEvent } from '@/platform/telemetry/trackEvent';
import { currentProject, hasLeftProject } from '@/projects/open/openProject';
import { isLocalRecipe, type Recipe, type RecipeChain, type RecipeServices } from './records';

export type LoadedRecipe =
  | { chain: RecipeChain; author: string | null; templateId: string | null }
  /** `gone`: the plaza no longer has the work, or not for this user. */
  | { message: string; gone: boolean };

/** A plaza recipe's mark follows what the plaza answers. */
export async function loadRecipe(recipe: Recipe, services: RecipeServices): Promise<LoadedRecipe> {
  if (isLocalRecipe(recipe)) {
    // A rejected read and an absent chain both become undefined and share one message. `gone`
    // stays false, so the details offer another try and not deletion.
    const chain = await services.recipeStore.loadChain(recipe).catch(() => undefined);
    if (!chain) return { message: '配方内容读取失败，请重启 Tavrel 后重试', gone: false };
    // The nodes of a longer chain carry their own provenance.
    const provenance = getPromptOnlyTemplatePrompt(chain) ? recipe.provenance : undefined;
    return {
      chain,
      author: provenance?.templateAuthor ?? null,
      templateId: provenance?.templateId ?? null,
    };
  }
  const { id, templateId, invalid } = recipe;
  try {
    const fetched = await services.fetchTemplateChain(templateId);
    // The work has loaded, so an earlier mark no longer holds.
    if (invalid) services.recipeStore.clearInvalid(id);
    return { ...fetched, templateId };
  } catch (error) {
    const message = errorMessage(error).trim() || '配方加载失败，请稍后重试';
    // Only these two codes mark the recipe and lead to the offer to delete it. Any other failure
    // leaves the mark as it was and can be retried.
    const gone = ['NOT_FOUND', 'NOT_ENTITLED'].includes(errorCode(error) ?? '');
    if (gone) services.recipeStore.markInvalid(id, message);
    return { message, gone };
  }
}

/** Puts a recipe's chain on the canvas, after `makeWay` has closed what covers that. */
export async function applyRecipe(
  recipe: Recipe,
  services: RecipeServices,
  makeWay: () => void,
): Promise<void> {
  if (!services.onInstantiateTemplate) return toast.error('当前无法填入画布');
  // Taken before the first wait, because the user may switch projects while the chain loads.
  const projectId = currentProject()?.id;
  makeWay();
  const loaded = await loadRecipe(recipe, services);
  if ('message' in loaded) return toast.error(loaded.message);
  if (hasLeftProject(projectId, `配方「${recipe.name}」`)) return;
  try {
    await services.onInstantiateTemplate(loaded.chain, loaded.author, loaded.templateId);
  } catch (error) {
    return toast.failure('填入画布失败', error);
  }
  // Local recipes are not counted, and a plaza recipe is counted only after the canvas has been
  // filled without an error.
  if (isLocalRecipe(recipe)) return;
  trackEvent('plaza.use', {
    feature_key: 'plaza.prompt',
    kind: recipe.mode === 'prompt' ? 'prompt' : 'template',
    ...(recipe.listingKind && { origin: recipe.listingKind }),
  });
}
