import type { PromptBarSnapshot } from '../records';

/** The choices of the option panels. The console and each node's card have their own. */
export type OptionChoices = Pick<
  PromptBarSnapshot,
  'prefixSuffix' | 'cameraSettings' | 'filmFilter' | 'style' | 'viewMode'
>;

export const noChoices: OptionChoices = {
  prefixSuffix: { prefixPrompt: '', suffixPrompt: '' },
  cameraSettings: { camera: '', lens: '', focalLength: '', lensType: '' },
  filmFilter: '',
  style: '',
  viewMode: 'none',
};

export const optionFields = Object.keys(noChoices) as (keyof OptionChoices)[];

export function choicesOf({ prefixSuffix, cameraSettings, filmFilter, style, viewMode }: OptionChoices) {
  return { prefixSuffix, cameraSettings, filmFilter, style, viewMode };
}

/** The choices as the panels show them: a function that a slash has called is one of theirs. */
export const shownChoices = (choices: OptionChoices, quickFunctionId: string | null | undefined) => ({
  ...choicesOf(choices),
  viewMode: quickFunctionId || choices.viewMode,
});
