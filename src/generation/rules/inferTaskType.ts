import type { NodeMode } from '@/canvas/model/records';
import type { TaskType } from '@/models/contract/taskTypes';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { referencesOf } from './referenceLimits';

export interface TaskTypeSituation {
  mode: NodeMode;
  activeModel?: { id: string; capabilities?: readonly TaskType[] };
  taskType?: TaskType | null;
  selectedImageCount: number;
  selectedVideoCount: number;
  selectedAudioCount: number;
}

/** Whether a task works from words alone, and sends no references. */
export const isFromWordsAlone = (taskType: string | null | undefined): boolean =>
  taskType === 'TXT2IMG' || taskType === 'TXT2VID';

/**
 * Tasks to try where a model can't do the one that the references suggest: those that ask least of the user come first.
 */
const TASK_TYPE_FALLBACK_ORDER: readonly TaskType[] = [
  'TXT2IMG',
  'IMG2IMG',
  'TXT2VID',
  'IMG2VID',
  'FIRST_FRAME',
  'MULTI_REF',
  'FIRST_LAST_FRAME',
  'MULTIMODAL',
];

/** A task type, or false where its condition doesn't hold. */
type Candidate = TaskType | false | null | undefined;

const firstOffered = (capabilities: readonly TaskType[], candidates: readonly Candidate[]) =>
  candidates.find((taskType): taskType is TaskType => !!taskType && capabilities.includes(taskType));

function inferVideoTask(situation: TaskTypeSituation): TaskType {
  const { activeModel, taskType: active } = situation;
  const { selectedImageCount: images, selectedVideoCount: videos, selectedAudioCount: audios } = situation;
  const { id = '', capabilities = [] } = activeModel ?? {};
  const config = getModelConfig(id);
  const first = (...candidates: Candidate[]) => firstOffered(capabilities, candidates);

  if (first('LIP_SYNC')) return 'LIP_SYNC';
  const enhancement = first('VIDEO_UPSCALE', 'VIDEO_FPS');
  if (enhancement) return first(active) ?? enhancement;
  if (config?.mixesInImageTask) {
    const isFramePair = images === 2 && videos + audios === 0;
    return first(isFramePair && 'FIRST_LAST_FRAME', images + videos + audios > 0 && 'IMG2VID') ?? 'TXT2VID';
  }

  const editsSeveral = referencesOf('VIDEO_EDIT', config).maxVideos > 1;
  const sourceTask = videos > 0 && first('VIDEO_EDIT', 'VIDEO_EXTEND');
  // Such a model takes videos as plain references too, and edits and extends them only when the user has asked for it.
  if (sourceTask && editsSeveral && (active === 'VIDEO_EDIT' || active === 'VIDEO_EXTEND')) {
    return first(active, 'VIDEO_EXTEND') ?? 'MULTIMODAL';
  }
  if (sourceTask && !editsSeveral && !(videos > 1 && first('MULTIMODAL'))) {
    const imagesFit = images >= 1 && images <= 3;
    return (videos === 1 && first(imagesFit && 'VIDEO_EDIT', 'VIDEO_EXTEND')) || sourceTask;
  }

  const fromClips = first(videos > 0 && 'MOTION_CONTROL', videos + audios > 0 && 'MULTIMODAL');
  if (fromClips) return fromClips;
  if (images === 0) return 'TXT2VID';
  if (videos > 0 && referencesOf('MULTI_REF', config).maxVideos > 0) return 'MULTI_REF';
  return (
    first(
      images === 1 && config?.onePictureTask,
      images === 2 && 'FIRST_LAST_FRAME',
      'MULTI_REF',
      'IMG2VID',
      'MULTIMODAL',
    ) ?? 'TXT2VID'
  );
}

/** The task that a model is to do with the references at hand; null for texts and music. */
export function inferTaskType(situation: TaskTypeSituation): TaskType | null {
  const { mode, activeModel, taskType, selectedImageCount } = situation;
  const capabilities = activeModel?.capabilities ?? [];
  const fitted = (wanted: TaskType) =>
    firstOffered(capabilities, [wanted, taskType, ...TASK_TYPE_FALLBACK_ORDER, capabilities[0]]) ?? wanted;
  switch (mode) {
    case 'IMAGE':
      return fitted(selectedImageCount > 0 && capabilities.includes('IMG2IMG') ? 'IMG2IMG' : 'TXT2IMG');
    case 'VIDEO':
      return fitted(inferVideoTask(situation));
    case 'AUDIO':
      return firstOffered(capabilities, ['VOICE_CLONE', 'TXT2AUDIO']) ?? null;
    default:
      return null;
  }
}

/** These tasks always follow the references: without any they work from words alone, and with some they use them. */
const followsReferences: readonly TaskType[] = ['TXT2IMG', 'IMG2IMG', 'TXT2VID'];

/**
 * The task that a run really does. A video task that was chosen for its references stays as chosen: two pictures under
 * "参考图视频" must not be sent as first and last frame.
 */
export function resolveEffectiveTaskType(situation: TaskTypeSituation): TaskType | null {
  const { activeModel, taskType: chosen, selectedImageCount, selectedVideoCount } = situation;
  const hasReferences = selectedImageCount + selectedVideoCount + situation.selectedAudioCount > 0;
  const stays =
    chosen &&
    // "MULTI_REF" stays without references too, and then reports that they are missing.
    (hasReferences || chosen === 'MULTI_REF') &&
    !followsReferences.includes(chosen) &&
    activeModel?.capabilities?.includes(chosen);
  return stays ? chosen : inferTaskType(situation);
}
