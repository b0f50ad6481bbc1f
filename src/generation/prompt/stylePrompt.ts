import { isUsableText } from '@/common/texts';
import type { CameraSettings, PrefixSuffix, PromptTables, StyleChoices } from './records';

/** Begins the id of a preset that the user made. Such an id says nothing to a model. */
export const customPresetPrefix = 'custom-preset-';

type Table = PromptTables['STYLE_PROMPTS'];

export function lookUpOption(table: Table, id: string | undefined): string | undefined {
  return id && table && Object.hasOwn(table, id) ? table[id] : undefined;
}

/** An id without a text speaks for itself, unless it is what a deleted preset left behind. */
function phraseOf(table: Table, id: string | undefined): string | undefined {
  return lookUpOption(table, id) || (id?.startsWith(customPresetPrefix) ? undefined : id);
}

export function chosenViewMode(viewMode: unknown): string | undefined {
  return isUsableText(viewMode) && viewMode !== 'none' ? viewMode : undefined;
}

export function hasCameraSettings(settings: Partial<CameraSettings> | undefined): boolean {
  return [settings?.camera, settings?.lens, settings?.focalLength, settings?.lensType].some(isUsableText);
}

/** Whether anything beside the typed prompt and the quick function would reach the model. */
export function hasPromptDecorations(choices: StyleChoices & Partial<PrefixSuffix>): boolean {
  const { prefixPrompt, suffixPrompt, filmFilter, style, movementPrompt, viewMode } = choices;
  return (
    [prefixPrompt, suffixPrompt, filmFilter, style, movementPrompt, chosenViewMode(viewMode)].some(
      isUsableText,
    ) || hasCameraSettings(choices.cameraSettings)
  );
}

/** The text that the chosen camera, filter, style, movement and view add to a prompt. */
export function composeStylePrompt({
  prompts,
  ...choices
}: StyleChoices & { prompts: PromptTables }): string {
  const { camera, lens, focalLength, lensType } = choices.cameraSettings ?? {};
  return [
    phraseOf(prompts.CAMERA_PROMPTS, camera),
    phraseOf(prompts.LENS_PROMPTS, lens),
    phraseOf(prompts.FOCAL_LENGTH_PROMPTS, focalLength),
    phraseOf(prompts.LENS_TYPE_PROMPTS, lensType),
    phraseOf(prompts.FILM_FILTER_PROMPTS, choices.filmFilter),
    phraseOf(prompts.STYLE_PROMPTS, choices.style),
    choices.movementPrompt?.trim(),
    choices.functionPrompt?.trim() ||
      lookUpOption(prompts.VIEW_MODE_PROMPTS, chosenViewMode(choices.viewMode)),
  ]
    .filter(Boolean)
    .join(', ');
}
