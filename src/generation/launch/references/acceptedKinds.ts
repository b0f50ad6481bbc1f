import type { NodeMode } from '@/canvas/model/records';
import type { TaskType } from '@/models/contract/taskTypes';
import { isSeedAudioModel } from '@/models/speech/seedAudio';
import { getCatalogModel } from '../../catalogue/modelCatalog';
import {
  type AcceptedKinds,
  getModelAcceptedKinds,
  getReferenceLimits,
  kindsWithin,
  type ModelContext,
} from '../../rules/referenceLimits';

const imageOnlyVideoTasks: readonly TaskType[] = [
  'TXT2VID',
  'FIRST_FRAME',
  'FIRST_LAST_FRAME',
  'LAST_FRAME',
  'MULTI_REF',
];

/** The tasks among which the console switches by the number of pictures. Image-to-video is one unless it takes clips. */
export function isImageOnlyVideoTaskType(
  taskType: TaskType | null | undefined,
  context?: ModelContext,
): boolean {
  if (taskType !== 'IMG2VID') return imageOnlyVideoTasks.some(other => other === taskType);
  const { maxVideos = 0, maxAudios = 0 } = context ? getReferenceLimits(taskType, context) : {};
  return maxVideos + maxAudios === 0;
}

export interface ReferenceSituation extends ModelContext {
  mode: NodeMode;
  taskType?: TaskType | null;
  capabilities?: readonly TaskType[];
  tabLocked?: boolean;
}

/** The kinds of media that the console takes as references now. An unlocked task will follow the pictures. */
export function getAcceptedReferenceKinds(situation: ReferenceSituation): AcceptedKinds {
  const { mode, taskType, tabLocked } = situation;
  if (mode === 'TEXT') return { image: false, video: false, audio: false };
  if (isSeedAudioModel(situation.modelId)) return { image: true, video: true, audio: true };
  const ofModel = getModelAcceptedKinds(situation.capabilities, situation);
  if (!taskType || (mode === 'IMAGE' && !tabLocked)) return ofModel;
  if (mode === 'VIDEO' && !tabLocked && isImageOnlyVideoTaskType(taskType, situation)) {
    return { image: ofModel.image, video: false, audio: false };
  }
  return kindsWithin(getReferenceLimits(taskType, situation));
}

/** Whether mentions in the words mean anything to a run of this model. Elsewhere they wait for the next one that takes them. */
export function readsMentions({ mode, modelId }: Pick<ReferenceSituation, 'mode' | 'modelId'>): boolean {
  const model = getCatalogModel(modelId);
  if (mode === 'TEXT') return false;
  if (mode === 'AUDIO') return isSeedAudioModel(modelId);
  if (!model) return true;
  const takes = Object.values(getModelAcceptedKinds(model.capabilities, { modelId, config: model.config }));
  return takes.includes(true) && !model.capabilities.includes('LIP_SYNC');
}
