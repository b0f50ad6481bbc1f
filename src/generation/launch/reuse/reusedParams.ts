import { withoutUndefined } from '@/canvas/model/nodeData';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import { ratioFields } from '../../catalogue/settings/valuePickers';
import { getSnapshotParamFlags } from '../../rules/modelParams';
import type { ReusedRecipe } from '../events';
import { chosenRatioOf, settingsOfRecord } from '../modeParams';

/** A record leaves these out when they weren't used. Those of the last recipe mustn't stay. */
const leftOut = { sunoTitle: '', sunoTags: '', sunoContinueAt: 0, enableCustomSize: false };

/** The settings that a recipe brings into the console: those that apply to its model and task. */
export function mapReusedParams(recipe: ReusedRecipe): Partial<GenerationConfig> {
  const { imageSize, sunoMode } = recipe;
  const aspectRatio = chosenRatioOf(recipe);
  const applies = getSnapshotParamFlags(recipe.apiModel, recipe.taskType);
  const duration = Number.parseFloat(String(recipe.duration)) || undefined;
  // Earlier versions kept a video's size in `imageSize`.
  const videoSize = recipe.videoSize || (duration ? imageSize : undefined);
  return withoutUndefined({
    ...leftOut,
    ...settingsOfRecord(recipe),
    aspectRatioValue: undefined,
    // The console has no control for these two: they would go into every later film of the model.
    klingNegativePrompt: undefined,
    klingCfgScale: undefined,
    ...(aspectRatio && applies.snapshotAspectRatio && ratioFields(aspectRatio.toLowerCase())),
    imageSize: applies.snapshotImageSize && !duration ? imageSize : undefined,
    videoSize: applies.snapshotVideoSize ? videoSize : undefined,
    duration: applies.snapshotDuration ? duration : undefined,
    sunoMv: recipe.sunoMv || (sunoMode === 'custom' || sunoMode === 'continue' ? 'chirp-v4' : undefined),
  });
}
