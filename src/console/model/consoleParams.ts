import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { takesStoryboard } from '@/generation/rules/modelFlags';
import { storyboardDuration, storyboardQualifies } from '@/generation/shots/storyboard';
import { isVoiceCloneModel } from '@/models/speech/gatewaySpeech';
import type { ConsoleState } from '../records';
import { type References, sentCounts } from '../references/derive';
import type { ParamsContext } from './records';
import { summarizeParams } from './summary';

type Choice = Pick<ConsoleState, 'modelId' | 'taskType' | 'omniStoryboardShots'>;

/** An applied storyboard is as long as its shots, whatever was chosen before. */
const storyboardSecondsOf = ({ modelId, omniStoryboardShots: shots }: Choice): number | undefined =>
  takesStoryboard(modelId) && storyboardQualifies(shots) ? storyboardDuration(shots) : undefined;

/** The settings with which a run goes out. */
export function sentConfigOf(state: Choice & Pick<ConsoleState, 'config'>): ConsoleState['config'] {
  const duration = storyboardSecondsOf(state);
  return duration ? { ...state.config, duration } : state.config;
}

export function paramsContextOf(choice: Choice, references: References): ParamsContext | undefined {
  const { modelId, taskType } = choice;
  const model = getCatalogModel(modelId);
  if (!model) return undefined;
  // A voice is cloned from one sound, however many are selected.
  const counts = isVoiceCloneModel(model.id) ? references.selectedCounts : sentCounts(references);
  return { model, taskType, counts, storyboardSeconds: storyboardSecondsOf(choice) };
}

export function paramsSummaryOf(state: ConsoleState, references: References): string | undefined {
  const ctx = paramsContextOf(state, references);
  return (ctx && summarizeParams(ctx, sentConfigOf(state))) || undefined;
}
