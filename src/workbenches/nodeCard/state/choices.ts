import type { CanvasNodeData } from '@/canvas/model/records';
import type { OptionChoices } from '@/console/options/records';

export const choicesPatch = ({ prefixSuffix, ...looks }: OptionChoices): CanvasNodeData => ({
  workbenchFilmFilter: looks.filmFilter,
  workbenchStyle: looks.style,
  workbenchViewMode: looks.viewMode,
  workbenchCameraSettings: looks.cameraSettings,
  workbenchPrefixPrompt: prefixSuffix.prefixPrompt,
  workbenchSuffixPrompt: prefixSuffix.suffixPrompt,
});
