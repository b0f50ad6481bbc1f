import { readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { hasNodeMedia } from '@/canvas/model/nodeContent';
import type { NodeMode } from '@/canvas/model/records';
import { templateIdsOf } from '@/canvas/model/templateProvenance';
import { isUsableText } from '@/common/texts';
import type { ReusedRecipe } from '@/generation/launch/events';
import { modeParamNames } from '@/generation/launch/modeParams';
import { appliedParams, chosenLooks, formatGenerationTime, presentValues, type RunRecord } from '../runFacts';
import type { UsedReferences } from './usedReferences';

/** The prompt as the user typed it: `prompt` also holds the words of the chosen looks. */
export const typedPrompt = ({ originalPrompt, prompt }: RunRecord) => originalPrompt ?? prompt ?? '';

/** The kind of details that a node has. One without a run, a medium and a prompt has none. */
export function detailsKindOf(run: RunRecord): 'result' | 'prompt-only' | undefined {
  const hasRun = run.apiModel || run.taskType || run.status === 'loading' || run.status === 'error';
  if (hasRun || hasNodeMedia(run)) return 'result';
  return [run.originalPrompt, run.prompt].some(isUsableText) ? 'prompt-only' : undefined;
}

const joined = (separator: string, parts: (string | undefined)[]) => parts.filter(Boolean).join(separator);

export function buildGenerationParamRows(run: RunRecord) {
  const { camera, lens, focalLength, lensType } = run.cameraSettings ?? {};
  const looks = chosenLooks(run);
  const params = appliedParams(run);
  // An empty summary says that the run had no parameters.
  const separate = run.paramsSummary === undefined ? params : undefined;
  return presentValues([
    ['生成通道', run.modelName],
    ['前缀', run.prefixPrompt],
    ['后缀', run.suffixPrompt],
    ['相机', joined(' · ', [camera, lens, focalLength, lensType])],
    ['滤镜', looks.filter],
    ['风格', looks.style],
    ['快捷功能', looks.viewMode],
    ['参数', run.paramsSummary],
    ['时长', separate?.duration],
    ['分辨率', separate?.imageSize ?? separate?.videoSize],
    ['比例', separate?.aspectRatio],
    ['SEED', params.seed],
    ['生成时间', formatGenerationTime(run.loadingStartedAt)],
  ]);
}

/** The whole wish behind a run, in words that can be pasted anywhere. */
export function retryPromptText(run: RunRecord): string {
  const { camera, lens } = run.cameraSettings ?? {};
  const { filter, style, viewMode } = chosenLooks(run);
  const named = (label: string, value: string | undefined) => value && `${label}: ${value}`;
  const looks = joined(', ', [named('滤镜', filter), named('风格', style), named('功能', viewMode)]);
  const gear = named('相机', joined(' · ', [camera, lens]));
  return readablePromptText(
    joined('\n', [run.prefixPrompt, typedPrompt(run), run.suffixPrompt, gear, looks]),
  );
}

function reusedMode({ mode, audio, apiModel = '', videoSize, duration }: RunRecord): NodeMode {
  if (mode && mode !== 'TEXT') return mode;
  if (audio || apiModel.startsWith('suno_')) return 'AUDIO';
  return /video/i.test(apiModel) || videoSize || duration ? 'VIDEO' : 'IMAGE';
}

const reusedFields = [
  'apiModel',
  'taskType',
  'mentionedAssets',
  'promptSourceNodeIds',
  'audioSourceNodeIds',
  'firstFrameIndex',
  'lastFrameIndex',
  'imageSize',
  'prefixPrompt',
  'suffixPrompt',
  'filmFilter',
  'style',
  'viewMode',
  'quickFunctionId',
  'omniStoryboardShots',
  'cardCrops',
] as const;

/** The recipe with which the console can make this result again. */
export function buildReusedRecipe(run: RunRecord, references: UsedReferences): ReusedRecipe {
  const mode = reusedMode(run);
  const fields = [...reusedFields, ...modeParamNames(mode)].filter(field => run[field] !== undefined);
  return {
    ...Object.fromEntries(fields.map(field => [field, run[field]])),
    ...references,
    mktTemplateIds: templateIdsOf(run),
    mode,
    prompt: typedPrompt(run),
    // An empty camera is part of the recipe too: otherwise the console would keep its own.
    cameraSettings: run.cameraSettings ?? {},
  };
}
