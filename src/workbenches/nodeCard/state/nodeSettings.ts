import { pickParameters, resolveNodeParamOverrides, seedParameters } from '@/canvas/model/nodeParameters';
import { isEqual } from '@/canvas/model/plainValues';
import type { CanvasNodeData, NodeMode } from '@/canvas/model/records';
import type { OptionChoices } from '@/console/options/records';
import { defaultGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import { audioSettingsOf } from '@/generation/launch/modeParams';
import { readWorkbenchExtras } from '@/generation/prompt/workbenchPrompt';
import type { GenerationConfig } from '@/models/contract/generationConfig';

/** How the settings of a card stand in its node. */

type Settings = Partial<GenerationConfig>;

/** Those that belong to the node. All others are remembered for the model, as the console's are. */
export const ownSettings = (config: GenerationConfig, mode: NodeMode): Settings =>
  mode === 'AUDIO' ? audioSettingsOf(config) : pickParameters({ ...config }, mode);

function pickSoundSettings(values: Readonly<Record<string, unknown>>): Settings {
  const usual = Object.entries(audioSettingsOf(defaultGenerationConfig));
  const usable = usual.filter(
    ([name, value]) => values[name] !== undefined && typeof values[name] === typeof value,
  );
  return Object.fromEntries(usable.map(([name]) => [name, values[name]]));
}

/** What the user has chosen for this model since the last run, and what the node was seeded with. */
export function chosenSettings(data: CanvasNodeData, modelId: string, mode: NodeMode): Settings {
  if (mode === 'AUDIO')
    return data.workbenchParams?.model === modelId ? pickSoundSettings(data.workbenchParams) : {};
  const { userChoice } = resolveNodeParamOverrides(data, modelId, mode);
  return { ...userChoice, ...pickParameters({ ...seedParameters(data) }, mode) };
}

/** The last run's settings, with the user's choice over them. */
export function nodeOverrides(data: CanvasNodeData, modelId: string, mode: NodeMode): Settings {
  const ofLastRun =
    mode === 'AUDIO'
      ? pickSoundSettings(data.apiModel === modelId ? data : {})
      : resolveNodeParamOverrides(data, modelId, mode).overrides;
  return { ...ofLastRun, ...chosenSettings(data, modelId, mode) };
}

export function changedSettings(before: GenerationConfig, after: GenerationConfig, mode: NodeMode): Settings {
  const own = Object.entries(ownSettings(after, mode));
  return Object.fromEntries(own.filter(([name, value]) => !isEqual(value, before[name as keyof Settings])));
}

export function settingsPatch(model: string | undefined, settings: Settings): CanvasNodeData {
  return model && Object.keys(settings).length > 0
    ? { workbenchParams: { ...settings, model, at: Date.now() } }
    : {};
}

/** The card asks for something else than the node's last run did. */
export function isChangedSinceRun(data: CanvasNodeData): boolean {
  const { draftPrompt, originalPrompt, workbenchModel, apiModel, workbenchParams, loadingStartedAt } = data;
  const ofRun = Object.fromEntries(Object.entries(data).filter(([field]) => !field.startsWith('workbench')));
  const [chosen, used] = [readWorkbenchExtras(data), readWorkbenchExtras(ofRun)];
  // A quick function has taken the place of the view.
  if (used.viewMode === 'none') chosen.viewMode = 'none';
  return (
    (draftPrompt !== undefined && draftPrompt !== originalPrompt) ||
    (workbenchModel !== undefined && workbenchModel !== apiModel) ||
    Number(workbenchParams?.at) > (loadingStartedAt ?? 0) ||
    !isEqual(chosen, used)
  );
}

export function choicesPatch({ prefixSuffix, ...looks }: OptionChoices): CanvasNodeData {
  return {
    workbenchFilmFilter: looks.filmFilter,
    workbenchStyle: looks.style,
    workbenchViewMode: looks.viewMode,
    workbenchCameraSettings: looks.cameraSettings,
    workbenchPrefixPrompt: prefixSuffix.prefixPrompt,
    workbenchSuffixPrompt: prefixSuffix.suffixPrompt,
  };
}
