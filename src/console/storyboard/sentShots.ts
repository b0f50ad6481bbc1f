import { shotsOf } from '@/generation/launch/references/sentReferences';
import { takesStoryboard } from '@/generation/rules/modelParams';
import type { StoryboardShot } from '@/generation/shots/records';
import { storyboardQualifies } from '@/generation/shots/storyboard';
import type { ConsoleState } from '../records';

const noShots: readonly StoryboardShot[] = [];

/** The shots that the next run sends one by one: as long as the prompt is the text that they have written. */
export function sentShots({ modelId, prompt, omniStoryboardShots }: ConsoleState): readonly StoryboardShot[] {
  const shots = shotsOf({ modelId, words: prompt, shots: omniStoryboardShots });
  return storyboardQualifies(shots) ? shots : noShots;
}

/** The prompt was changed by hand since the storyboard was applied, and is sent in its place. */
export const hasLeftStoryboard = (state: ConsoleState): boolean =>
  takesStoryboard(state.modelId) &&
  storyboardQualifies(state.omniStoryboardShots) &&
  sentShots(state).length === 0;

/** Why no button may write into the prompt: its words would be sent in place of the shots. */
export const refuseMoreWords = (state: ConsoleState): string | undefined =>
  sentShots(state).length > 0 ? '已应用分镜，请在「分镜」里逐镜设置' : undefined;
