import { withoutUndefined } from '@/canvas/model/nodeData';
import type { NodeMode } from '@/canvas/model/records';
import type { AudioSettings, GenerationConfig } from '@/models/contract/generationConfig';
import { getCatalogModel } from '../catalogue/modelCatalog';
import { defaultGenerationConfig } from '../catalogue/settings/buildGenerationConfig';
import { getDefaultGenerationParams } from '../catalogue/settings/resolveModelParams';
import { ratioFields } from '../catalogue/settings/valuePickers';
import type { RunNodeData } from '../records';
import type { SnapshotParamFlags } from '../rules/modelParams';

/** The way from the console's settings into a node's record, and back. Some settings have another name in nodes. */

type NameTable = Partial<Record<keyof RunNodeData, keyof GenerationConfig>>;

const sameName = <const Name extends keyof RunNodeData & keyof GenerationConfig>(...names: Name[]) =>
  Object.fromEntries(names.map(name => [name, name])) as Record<Name, Name>;

const audioParams = sameName<keyof AudioSettings>(
  'sunoMode',
  'sunoMv',
  'sunoInstrumental',
  'sunoTitle',
  'sunoTags',
  'sunoContinueAt',
  'ttsVoiceId',
  'ttsEmotion',
  'ttsSpeed',
  'ttsVolume',
  'ttsPitch',
  'vcBaseModel',
  'vcAccuracy',
  'vcLanguageBoost',
  'vcNoiseReduction',
  'vcVolumeNormalization',
  'klingTtsVoiceId',
  'klingTtsVoiceLanguage',
  'klingTtsVoiceSpeed',
  'seedAudioVoiceId',
  'seedAudioFormat',
  'seedAudioSampleRate',
  'seedAudioSpeechRate',
  'seedAudioLoudnessRate',
  'seedAudioPitchRate',
);

/** For each mode: name in the node → name in the settings. */
const paramNames: Record<NodeMode, NameTable> = {
  TEXT: {},
  IMAGE: {
    ...sameName('imageSize', 'quality', 'loraStrength', 'hasFreeRatio'),
    aspectRatio: 'aspectRatioValue',
    hd: 'enable2k',
    chaos: 'youchuanChaos',
    stylize: 'youchuanStylize',
    weird: 'youchuanWeird',
    width: 'customWidth',
    height: 'customHeight',
  },
  VIDEO: {
    ...sameName('duration', 'videoSize', 'klingMode', 'seedanceContainsFace', 'hasFreeRatio'),
    ...sameName('klingReferenceVideoType', 'klingKeepOriginalSound', 'klingCharacterOrientation'),
    aspectRatio: 'aspectRatioValue',
    sound: 'klingSound',
    voiceIds: 'klingVoiceIds',
    cfgScale: 'klingCfgScale',
    negativePrompt: 'klingNegativePrompt',
  },
  AUDIO: audioParams,
};

/** The fields of a node that hold the settings of a run of this mode. */
export const modeParamNames = (mode: NodeMode) => Object.keys(paramNames[mode]) as (keyof RunNodeData)[];

/** The settings of a mode, as the console calls them. */
export const modeSettingNames = (mode: NodeMode): (keyof GenerationConfig)[] => [
  ...Object.values(paramNames[mode]),
  'count',
  'enableCustomSize',
  'klingReferenceVideoEnabled',
];

/** Takes the place of those that a node holds, also of another mode. */
export const noModeParams: Partial<RunNodeData> = Object.fromEntries(
  Object.values(paramNames).flatMap(names => Object.keys(names).map(name => [name, undefined])),
);

/** A mode's settings as a node records them. */
export function snapshotModeParams(
  mode: NodeMode,
  config: GenerationConfig,
  flags: SnapshotParamFlags,
): Partial<RunNodeData> {
  const isRecorded: Record<string, unknown> = {
    aspectRatio: flags.snapshotAspectRatio,
    hasFreeRatio: flags.snapshotAspectRatio,
    imageSize: flags.snapshotImageSize,
    videoSize: flags.snapshotVideoSize,
    duration: flags.snapshotDuration,
    width: config.enableCustomSize,
    height: config.enableCustomSize,
    sunoTitle: config.sunoTitle,
    sunoTags: config.sunoTags,
    sunoContinueAt: config.sunoContinueAt,
  };
  const params = Object.entries(paramNames[mode])
    .filter(([name]) => isRecorded[name] ?? true)
    .map(([name, setting]) => [name, config[setting]]);
  return { ...Object.fromEntries(params), count: mode === 'TEXT' ? 1 : config.count };
}

/** The settings that a record names. */
export function settingsOfRecord(record: Partial<RunNodeData>): Partial<GenerationConfig> {
  const names = { ...paramNames.IMAGE, ...paramNames.VIDEO, ...paramNames.AUDIO };
  const settings = Object.entries(names).map(([name, setting]) => [
    setting,
    record[name as keyof RunNodeData],
  ]);
  return withoutUndefined({
    ...Object.fromEntries(settings),
    // It says nothing to whoever makes the request.
    hasFreeRatio: undefined,
    klingReferenceVideoEnabled: record.klingReferenceVideoEnabled,
    enableCustomSize: record.width === undefined ? undefined : true,
  });
}

/** The ratio as it was chosen for a run. Of earlier records, the model's usual one counts as left open. */
export const chosenRatioOf = ({ aspectRatio, hasFreeRatio, apiModel }: Partial<RunNodeData>) =>
  (hasFreeRatio ?? aspectRatio === getCatalogModel(apiModel)?.config.defaultRatio) ? 'auto' : aspectRatio;

/** The whole settings of a record's run: the defaults where it says nothing. */
export function configOfRecord(record: RunNodeData): GenerationConfig {
  const { count = 1, seed = -1, aspectRatio = 'auto', apiModel, mode } = record;
  const defaults = { ...defaultGenerationConfig, ...getDefaultGenerationParams(apiModel, mode) };
  return { ...defaults, ...settingsOfRecord(record), ...ratioFields(aspectRatio), count, seed };
}

/** Kling's own models have no size to choose: their mode decides. */
export function videoResolutionOf(modelId: string, { klingMode, videoSize }: GenerationConfig): string {
  if (!getCatalogModel(modelId)?.config.supportedModes) return videoSize;
  return klingMode === 'pro' ? '1080P' : '720P';
}

export function audioSettingsOf(config: GenerationConfig): Partial<AudioSettings> {
  return Object.fromEntries(Object.values(audioParams).map(name => [name, config[name]]));
}
