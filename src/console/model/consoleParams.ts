import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { isVoiceCloneModel } from '@/models/speech/gatewaySpeech';
import type { ConsoleState } from '../records';
import type { References } from '../references/derive';
import { countByKind } from '../references/selection/kinds';
import type { ParamsContext } from './records';
import { summarizeParams } from './summary';

type Choice = Pick<ConsoleState, 'selectedModelId' | 'activeTaskType'>;

export function paramsContextOf(
  { selectedModelId, activeTaskType }: Choice,
  references: References,
): ParamsContext | undefined {
  const model = getCatalogModel(selectedModelId);
  if (!model) return undefined;
  // The strip shows one source of a cloned voice, however many are selected.
  const sources = isVoiceCloneModel(model.id)
    ? references.selectedCounts
    : countByKind(references.statusBarItems);
  const selectedCounts = model.mode === 'AUDIO' ? sources : references.activeCounts;
  return { model, activeTaskType, selectedCounts, mentionCounts: references.mentionCounts };
}

export function paramsSummaryOf(state: ConsoleState, references: References): string | undefined {
  const ctx = paramsContextOf(state, references);
  return (ctx && summarizeParams(ctx, state.config)) || undefined;
}
