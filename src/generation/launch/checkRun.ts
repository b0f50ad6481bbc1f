import type { NodeMode } from '@/canvas/model/records';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import { motionReferenceLimits } from '@/models/video/klingMotion';
import { getCatalogModel } from '../catalogue/modelCatalog';
import { checkRunConstraints } from '../checks/checkRunConstraints';
import { checkReferenceMedia } from '../checks/referenceMedia';
import { type RunEvaluation, validateRunInputs } from '../checks/validateRunInputs';
import type { RunNodeData } from '../records';
import { isFirstLastFrameBlocked } from '../rules/autoTaskType';
import { inferTaskType } from '../rules/inferTaskType';
import { getReferenceLimits } from '../rules/referenceLimits';
import { getModelTaskTypeLabel } from '../rules/taskTypeLabels';
import { isJimengWebRun } from './jimengAutomation';
import { refuseMissingKey } from './missingKey';
import { videoResolutionOf } from './modeParams';

/** What every run passes before anything is made or paid, whoever asks for it. */

export interface TaskInputs {
  mode: NodeMode;
  modelId: string;
  taskType: TaskType | null | undefined;
  counts: { images: number; videos: number; audios: number };
  /** All selected sounds, of which a run may take fewer. */
  selectedAudioCount?: number;
  hasPromptInput: boolean;
  videoResolution?: string;
}

export function inferTaskOf({ mode, modelId, taskType, counts }: Omit<TaskInputs, 'hasPromptInput'>) {
  return inferTaskType({
    activeMode: mode,
    activeModel: getCatalogModel(modelId),
    activeTaskType: taskType,
    selectedImageCount: counts.images,
    selectedVideoCount: counts.videos,
    selectedAudioCount: counts.audios,
  });
}

/** Whether the references and the prompt suit the task. */
export function evaluateInputs({ mode, modelId, taskType, counts, ...inputs }: TaskInputs): RunEvaluation {
  const context = { selectedModelId: modelId, config: getCatalogModel(modelId)?.config };
  // Sound models have no reference slots: their sources are checked by rules of their own.
  const limits = mode === 'AUDIO' ? undefined : getReferenceLimits(taskType, context);
  return validateRunInputs({
    activeTaskType: taskType,
    taskTypeLabel: getModelTaskTypeLabel(taskType, context),
    activeImageCount: counts.images,
    activeVideoCount: counts.videos,
    activeAudioCount: counts.audios,
    selectedAudioCount: inputs.selectedAudioCount ?? counts.audios,
    hasPromptInput: inputs.hasPromptInput,
    firstLastFrameResolutionBlocked: isFirstLastFrameBlocked(modelId, inputs.videoResolution),
    maxImageCount: limits?.maxImages,
    maxVideoCount: limits?.maxVideos,
    maxAudioCount: limits?.maxAudios,
    maxImagesPlusVideos: context.config?.maxImagesPlusVideos,
  });
}

/** What a task lacks or has too much of, in the user's words. */
export function listMissingInputs(run: TaskInputs): string[] {
  if (run.mode === 'TEXT') return [];
  if (run.taskType !== 'LIP_SYNC') return evaluateInputs(run).missing;
  // It has no reference slots, and works on one pair.
  const { videos, audios } = run.counts;
  return videos === 1 && audios === 1
    ? []
    : [`对口型需恰好 1 个视频和 1 个音频，当前 ${videos} 个视频、${audios} 个音频`];
}

type ReferenceLists = Pick<
  RunNodeData,
  'refImages' | 'refVideos' | 'refAudios' | 'audioSourceUrls' | 'imageSourceUrls'
>;

export const countReferences = (lists: ReferenceLists): TaskInputs['counts'] => ({
  images: lists.refImages?.length ?? 0,
  videos: lists.refVideos?.length ?? 0,
  audios: (lists.refAudios ?? lists.audioSourceUrls)?.length ?? 0,
});

/** The task that a run will really do; nothing when it can't run, which the user is told. */
export function settleTaskType(
  draft: RunNodeData,
  config: GenerationConfig,
): { effectiveTaskType: TaskType | undefined } | undefined {
  const { mode, apiModel: modelId, refImages = [] } = draft;
  const counts = countReferences(draft);
  const verdict = checkRunConstraints({
    selectedModelId: modelId,
    activeMode: mode,
    activeTaskType: draft.taskType,
    activeModel: getCatalogModel(modelId),
    expectedReferenceCount: counts.images,
    allRefImages: refImages.filter(Boolean),
    combinedRefVideos: draft.refVideos ?? [],
    combinedRefAudios: draft.refAudios ?? [],
    finalPrompt: draft.prompt,
    omniStoryboardShots: draft.omniStoryboardShots,
    normalizedConfig: config,
    selectedAudioNodes: draft.audioSourceUrls,
    seedAudioRefImages: draft.imageSourceUrls,
  });
  return verdict.ok ? { effectiveTaskType: verdict.effectiveTaskType ?? undefined } : undefined;
}

/** Tells the user what the record's task lacks, if anything, and answers that. */
export function refuseMissingInputs(record: RunNodeData, config: GenerationConfig): string | undefined {
  const { mode, apiModel: modelId, taskType } = record;
  const missing = listMissingInputs({
    mode,
    modelId,
    taskType,
    counts: countReferences(record),
    hasPromptInput: record.prompt.trim() !== '',
    videoResolution: videoResolutionOf(modelId, config),
  }).join('\n');
  if (missing) toast.warning(missing, { position: 'center' });
  return missing || undefined;
}

const askVideoCount = (count: number) =>
  confirmDialog({
    title: '批量生成视频',
    message: `将一次性生成 ${count} 个视频，确认继续？`,
    confirmLabel: '确认生成',
  });

/** The last checks: there is a key, the references are measured, and several videos are confirmed. */
export async function approveRun(
  record: RunNodeData,
  count: number,
  confirmVideoCount = askVideoCount,
): Promise<boolean> {
  if (!isJimengWebRun(record) && refuseMissingKey(record.apiModel, record.mode)) return false;
  if (record.taskType === 'MOTION_CONTROL') {
    const media = { image: record.refImage, video: record.refVideos?.[0] };
    const problem = await checkReferenceMedia(media, motionReferenceLimits);
    if (problem) {
      toast.warning(problem, { position: 'center', duration: 8000 });
      return false;
    }
  }
  return record.mode !== 'VIDEO' || count < 2 || confirmVideoCount(count);
}
