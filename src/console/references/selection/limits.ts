import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import {
  getAcceptedReferenceKinds,
  isImageOnlyVideoTaskType,
} from '@/generation/launch/references/acceptedKinds';
import {
  getModelAcceptedKinds,
  getReferenceLimits,
  type ReferenceLimits,
} from '@/generation/rules/referenceLimits';
import type { TaskType } from '@/models/contract/taskTypes';
import { isSeedAudioModel } from '@/models/speech/seedAudio';
import type { ConsoleState } from '../../records';
import type { ByKind } from '../records';
import { byKind } from './kinds';

export type TaskChoice = Pick<ConsoleState, 'mode' | 'modelId' | 'taskType' | 'tabLocked'>;

export const noKinds = byKind(() => false);

const perKind = ({ maxImages, maxVideos, maxAudios }: ReferenceLimits): ByKind<number> => ({
  image: maxImages,
  video: maxVideos,
  audio: maxAudios,
});

/** How many references of each kind a task of a model takes. */
export const slotsOf = (taskType: TaskType | null, modelId: string): ByKind<number> =>
  perKind(getReferenceLimits(taskType, getCatalogModel(modelId)));

/** The kinds of references that at least one task of the model takes. */
export function supportedReferenceKinds({ mode, modelId: id }: TaskChoice): ByKind<boolean> {
  return mode === 'TEXT' ? noKinds : getModelAcceptedKinds(getCatalogModel(id));
}

/** Sound and lip-sync runs have no slots: they work on the selected nodes themselves. */
export const readsSelectionItself = ({ mode, taskType }: TaskChoice): boolean =>
  mode === 'AUDIO' || taskType === 'LIP_SYNC';

/** Among these tasks, the number of images decides which one is meant. */
export const isImageDrivenVideoTask = ({ taskType, modelId }: TaskChoice): boolean =>
  isImageOnlyVideoTaskType(taskType, getCatalogModel(modelId));

/** Whether one more image may lead to another task. */
export const imagesChooseTask = (choice: TaskChoice): boolean =>
  choice.mode === 'IMAGE' || isImageDrivenVideoTask(choice);

export const isSeedAudioActive = ({ mode, modelId }: TaskChoice): boolean =>
  mode === 'AUDIO' && isSeedAudioModel(modelId);

/** The kinds of media that the prompt may mention. */
export function mentionableKinds(choice: TaskChoice): ByKind<boolean> {
  if (choice.mode === 'AUDIO' && !isSeedAudioActive(choice)) return noKinds;
  return getAcceptedReferenceKinds(choice);
}

export const areAssetMentionsAllowed = (choice: TaskChoice): boolean =>
  Object.values(mentionableKinds(choice)).includes(true);
