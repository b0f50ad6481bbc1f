import type { CanvasNodeData } from '@/canvas/model/records';
import type { OptionChoices } from '@/console/options/records';
import type { TaskChoice } from '@/console/references/selection/limits';
import type { CatalogModel } from '@/generation/catalogue/modelCatalog';
import {
  type AcceptedKinds,
  contextOfModel,
  getModelAcceptedKinds,
} from '@/generation/rules/referenceLimits';
import type { CardState } from '../records';

export const kindsTakenBy = (model: CatalogModel | undefined): AcceptedKinds =>
  getModelAcceptedKinds(model?.capabilities, model ? contextOfModel(model) : { selectedModelId: '' });

/** In the words of the console's rules. */
export const taskChoiceOf = (
  card: Pick<CardState, 'mode' | 'model' | 'taskType' | 'taskTypeLocked'>,
): TaskChoice => ({
  activeMode: card.mode,
  selectedModelId: card.model?.id ?? '',
  activeTaskType: card.taskType,
  tabLocked: card.taskTypeLocked,
});

export const choicesPatch = ({ prefixSuffix, ...looks }: OptionChoices): CanvasNodeData => ({
  workbenchFilmFilter: looks.filmFilter,
  workbenchStyle: looks.style,
  workbenchViewMode: looks.viewMode,
  workbenchCameraSettings: looks.cameraSettings,
  workbenchPrefixPrompt: prefixSuffix.prefixPrompt,
  workbenchSuffixPrompt: prefixSuffix.suffixPrompt,
});
