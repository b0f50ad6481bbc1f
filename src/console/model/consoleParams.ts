import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { isVoiceCloneModel } from '@/models/speech/gatewaySpeech';
import type { ConsoleState } from '../records';
import { type References, sentCounts } from '../references/derive';
import type { ParamsContext } from './records';
import { summarizeParams } from './summary';

type Choice = Pick<ConsoleState, 'selectedModelId' | 'activeTaskType'>;

export function paramsContextOf(
  { selectedModelId, activeTaskType }: Choice,
  references: References,
): ParamsContext | undefined {
  const model = getCatalogModel(selectedModelId);
  if (!model) return undefined;
  // A voice is cloned from one sound, however many are selected.
  const counts = isVoiceCloneModel(model.id) ? references.selectedCounts : sentCounts(references);
  return { model, activeTaskType, counts };
}

export function paramsSummaryOf(state: ConsoleState, references: References): string | undefined {
  const ctx = paramsContextOf(state, references);
  return (ctx && summarizeParams(ctx, state.config)) || undefined;
}
