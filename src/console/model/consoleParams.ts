import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { storyboardDuration } from '@/generation/shots/storyboard';
import { isVoiceCloneModel } from '@/models/speech/gatewaySpeech';
import type { ConsoleState } from '../records';
import { type References, sentCounts } from '../references/derive';
import { sentShots } from '../storyboard/sentShots';
import type { ParamsContext } from './records';
import { summarizeParams } from './summary';

/** The model with its settings, and the length of a storyboard that is sent. */
export const choiceOf = (state: ConsoleState) => ({
  modelId: state.modelId,
  taskType: state.taskType,
  config: state.config,
  storyboardSeconds: storyboardDuration(sentShots(state)) || undefined,
});

type Choice = ReturnType<typeof choiceOf>;

/** The settings with which a run goes out. A storyboard is as long as its shots, whatever was chosen before. */
export const sentConfigOf = ({
  config,
  storyboardSeconds: duration,
}: Pick<Choice, 'config' | 'storyboardSeconds'>) => (duration ? { ...config, duration } : config);

export function paramsContextOf(choice: Choice, references: References): ParamsContext | undefined {
  const { modelId, taskType, storyboardSeconds } = choice;
  const model = getCatalogModel(modelId);
  if (!model) return undefined;
  // A voice is cloned from one sound, however many are selected.
  const counts = isVoiceCloneModel(model.id) ? references.selectedCounts : sentCounts(references);
  return { model, taskType, counts, storyboardSeconds };
}

export function paramsSummaryOf(state: ConsoleState, references: References): string | undefined {
  const choice = choiceOf(state);
  const ctx = paramsContextOf(choice, references);
  return (ctx && summarizeParams(ctx, sentConfigOf(choice))) || undefined;
}
