/*
 * Checks, completes and remembers the options of a run, separately for pictures and films.
 * Remembered settings, a request's options and the merge of both are used only if
 * validateReverseOptions returns a value for them. It builds a new object from the fields it
 * knows, so stray fields in stored or requested data go no further.
 */
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { filledText } from '@/common/texts';
import {
  type PromptReverseSceneMode,
  promptReverseImageTargets,
  promptReverseVideoTarget,
} from '@/platform/features/promptReverse/ruleLibrary';
import type { PromptReverseOptions, PromptReverseRequest, ReverseMediaKind } from '../records';

export const sceneModes: { value: PromptReverseSceneMode; label: string }[] = [
  { value: 'general', label: '通用' },
  { value: 'commerce', label: '电商' },
  { value: 'template', label: '模板' },
];

export const imageTargets: { value: (typeof promptReverseImageTargets)[number]; label: string }[] = [
  { value: 'gpt-image', label: 'GPT Image' },
  { value: 'seedream', label: 'Seedream' },
  { value: 'banana', label: 'Banana' },
];

/**
 * Used when nothing valid is remembered for the medium, as before the first run.
 */
const builtInOptions: Record<ReverseMediaKind, PromptReverseOptions> = {
  image: { sceneMode: 'general', targetModel: promptReverseImageTargets[0], subtitlesEnabled: false },
  video: { sceneMode: 'general', targetModel: promptReverseVideoTarget, subtitlesEnabled: false },
};

const isSceneMode = (value: unknown): value is PromptReverseSceneMode =>
  sceneModes.some(mode => mode.value === value);

const isTarget = (kind: ReverseMediaKind, value: unknown): value is string =>
  kind === 'video'
    ? value === promptReverseVideoTarget
    : (promptReverseImageTargets as readonly unknown[]).includes(value);

/** Checks options and completes them; nothing when they can't be used. */
export function validateReverseOptions(
  kind: ReverseMediaKind,
  value: unknown,
): PromptReverseOptions | undefined {
  if (!isRecord(value)) return undefined;
  const { sceneMode, targetModel, subtitlesEnabled, analysisModel, bgmEnabled } = value;
  // One wrong value here rejects the options as a whole. The two optional fields are more lenient:
  // an unusable one is just left out.
  if (!isSceneMode(sceneMode) || !isTarget(kind, targetModel) || typeof subtitlesEnabled !== 'boolean') {
    return undefined;
  }
  const model = typeof analysisModel === 'string' ? analysisModel.trim() : '';
  return {
    sceneMode,
    targetModel,
    subtitlesEnabled: kind === 'video' && subtitlesEnabled,
    ...(model && { analysisModel: model }),
    ...(kind === 'video' && bgmEnabled === true && { bgmEnabled }),
  };
}

/**
 * Holds one entry per medium. A stored value that isn't a record counts as empty.
 */
const readRemembered = () => readJsonSetting(settingsKeys.promptReverseOptions, isRecord, {});

/** The options of the user's last run. */
export const defaultReverseOptions = (kind: ReverseMediaKind): PromptReverseOptions =>
  validateReverseOptions(kind, readRemembered()[kind]) ?? builtInOptions[kind];

/**
 * Reads the stored record again before writing, so that the other medium's entry is kept.
 */
export const rememberReverseOptions = (kind: ReverseMediaKind, options: PromptReverseOptions): void =>
  void writeJsonSetting(settingsKeys.promptReverseOptions, { ...readRemembered(), [kind]: options });

const isKind = (value: unknown): value is ReverseMediaKind => value === 'image' || value === 'video';
/** Checks a request to start. Missing options, as in the agent's requests, are taken from the user's last run. */
export function validateReverseRequest(detail: unknown): PromptReverseRequest | undefined {
  if (!isRecord(detail)) return undefined;
  const { mediaKind } = detail;
  const nodeId = filledText(detail.nodeId);
  if (!nodeId || !isKind(mediaKind)) return undefined;
  // Options that are valid by themselves are taken without looking at the remembered ones, so an
  // absent optional field stays absent. Otherwise they are laid over the defaults: { sceneMode:
  // 'commerce' } alone fails for its missing target, then passes with the target and subtitle
  // switch of the last run. A value that is present but wrong still wins the merge and fails
  // again.
  const options =
    validateReverseOptions(mediaKind, detail.options) ??
    validateReverseOptions(mediaKind, { ...defaultReverseOptions(mediaKind), ...(detail.options ?? {}) });
  if (!options) return undefined;
  const [resumeNodeId, entry] = [filledText(detail.resumeNodeId), filledText(detail.entry)];
  // A picture's `resumeNodeId` is dropped, since only films can go on from a checkpoint.
  return {
    nodeId,
    mediaKind,
    options,
    ...(mediaKind === 'video' && resumeNodeId && { resumeNodeId }),
    ...(entry && { entry }),
  };
}
