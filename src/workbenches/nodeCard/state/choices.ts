import type { CanvasNodeData } from '@/canvas/model/records';
import type { OptionChoices } from '@/console/options/records';
import type { CatalogModel } from '@/generation/catalogue/modelCatalog';
import {
  type AcceptedKinds,
  contextOfModel,
  getModelAcceptedKinds,
} from '@/generation/rules/referenceLimits';

export const kindsTakenBy = (model: CatalogModel | undefined): AcceptedKinds =>
  getModelAcceptedKinds(model?.capabilities, model ? contextOfModel(model) : { modelId: '' });

export const choicesPatch = ({ prefixSuffix, ...looks }: OptionChoices): CanvasNodeData => ({
  workbenchFilmFilter: looks.filmFilter,
  workbenchStyle: looks.style,
  workbenchViewMode: looks.viewMode,
  workbenchCameraSettings: looks.cameraSettings,
  workbenchPrefixPrompt: prefixSuffix.prefixPrompt,
  workbenchSuffixPrompt: prefixSuffix.suffixPrompt,
});
