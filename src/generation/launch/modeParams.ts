import { withoutUndefined } from '@/canvas/model/nodeData';
import type { NodeMode } from '@/canvas/model/records';
import type { AudioSettings, GenerationConfig } from '@/models/contract/generationConfig';
import { defaultGenerationConfig } from '../catalogue/settings/buildGenerationConfig';
import { ratioFields } from '../catalogue/settings/valuePickers';
import type { RunNodeData } from '../records';
import type { SnapshotParamFlags } from '../rules/modelParams';

/** The way from the console's settings into a node's record, and back. Some settings have another name in nodes. */

type NameTable = Partial<Record<keyof RunNodeData, keyof GenerationConfig>>;

const sameName = <const Name extends keyof RunNodeData & keyof GenerationConfig>(...names: Name[]) =>
  Object.fromEntries(names.map(name => [name, name])) as Record<Name, Name>;

const audioParams = sameName<keyof AudioSettings>(
  'sunoMode', 'sunoMv', 'sunoInstrumental', 'sunoTitle', 'sunoTags', 'sunoContinueAt',
  'ttsVoiceId', 'ttsEmotion', 'ttsSpeed', 'ttsVolume', 'ttsPitch',
  'vcBaseModel', 'vcAccuracy', 'vcLanguageBoost', 'vcNoiseReduction', 'vcVolumeNormalization',
  'klingTtsVoiceId', 'klingTtsVoiceLanguage', 'klingTtsVoiceSpeed',
  'seedAudioVoiceId', 'seedAudioFormat', 'seedAudioSampleRate', 'seedAudioSpeechRate', 'seedAudioLoudnessRate', 'seedAudioPitchRate',
);

/** For each mode: name in the node → name in the settings. */
const paramNames: Record<NodeMode, NameTable> = {
  TEXT: {},
  IMAGE: {
    ...sameName('imageSize', 'quality', 'loraStrength'),
    aspectRatio: 'aspectRatioValue',
    hd: 'enable2k',
    chaos: 'youchuanChaos',
    stylize: 'youchuanStylize',
    weird: 'youchuanWeird',
    width: 'customWidth',
    height: 'customHeight',
  },
  VIDEO: {
    ...sameName('duration', 'videoSize', 'klingMode', 'seedanceContainsFace'),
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

/** A mode's settings as a node records them. */
export function snapshotModeParams(
  mode: NodeMode,
  config: GenerationConfig,
  flags: SnapshotParamFlags,
): Partial<RunNodeData> {
  const isRecorded: Record<string, unknown> = {
    aspectRatio: flags.snapshotAspectRatio,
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

/** The settings that a record stands for; the defaults where it says nothing. */
export function configOfRecord(record: RunNodeData): GenerationConfig {
  const settings = Object.entries(paramNames[record.mode]).map(([name, setting]) => [
    setting,
    record[name as keyof RunNodeData],
  ]);
  const { count, seed, klingReferenceVideoEnabled } = record;
  return {
    ...defaultGenerationConfig,
    ...withoutUndefined({ ...Object.fromEntries(settings), count, seed, klingReferenceVideoEnabled }),
    ...ratioFields(record.aspectRatio ?? 'auto'),
    enableCustomSize: record.width !== undefined,
  };
}

export function audioSettingsOf(config: GenerationConfig): Partial<AudioSettings> {
  return Object.fromEntries(Object.values(audioParams).map(name => [name, config[name]]));
}
