import type { NodeMode } from '@/canvas/model/records';
import type { TaskType } from '@/models/contract/taskTypes';
import { isSeedAudioModel } from '@/models/speech/seedAudio';
import { type CatalogModel, getCatalogModel } from '../../catalogue/modelCatalog';
import {
  type AcceptedKinds,
  getModelAcceptedKinds,
  getReferenceLimits,
  kindsWithin,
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
  model?: CatalogModel,
): boolean {
  if (taskType !== 'IMG2VID') return imageOnlyVideoTasks.some(other => other === taskType);
  const { maxVideos, maxAudios } = getReferenceLimits(taskType, model);
  return maxVideos + maxAudios === 0;
}

export interface ReferenceSituation {
  mode: NodeMode;
  modelId: string;
  taskType?: TaskType | null;
  tabLocked?: boolean;
}

/** The kinds of media that the console takes as references now. An unlocked task will follow the pictures. */
export function getAcceptedReferenceKinds(situation: ReferenceSituation): AcceptedKinds {
  const { mode, modelId, taskType, tabLocked } = situation;
  if (mode === 'TEXT') return { image: false, video: false, audio: false };
  if (isSeedAudioModel(modelId)) return { image: true, video: true, audio: true };
  const model = getCatalogModel(modelId);
  const ofModel = getModelAcceptedKinds(model);
  if (!taskType || (mode === 'IMAGE' && !tabLocked)) return ofModel;
  if (mode === 'VIDEO' && !tabLocked && isImageOnlyVideoTaskType(taskType, model)) {
    return { image: ofModel.image, video: false, audio: false };
  }
  return kindsWithin(getReferenceLimits(taskType, model));
}

/** Whether mentions in the words mean anything to a run of this model. Elsewhere they wait for the next one that takes them. */
export function readsMentions({ mode, modelId }: Pick<ReferenceSituation, 'mode' | 'modelId'>): boolean {
  const model = getCatalogModel(modelId);
  if (mode === 'TEXT') return false;
  if (mode === 'AUDIO') return isSeedAudioModel(modelId);
  if (!model) return true;
  const takes = Object.values(getModelAcceptedKinds(model));
  return takes.includes(true) && !model.capabilities.includes('LIP_SYNC');
}
