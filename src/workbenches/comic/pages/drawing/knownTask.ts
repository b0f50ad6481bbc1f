import { isPictureTask, type PictureTask } from '@/generation/panels/drawPicture';
import { isOfOtherAccount } from '@/models/tasks/storedTask';

/**
 * The order that a document tells of, if this account can ask for it. For a request it counts only when its model is the
 * one that is wanted now.
 */
export const knownTask = (task: unknown, request?: { model: string }): PictureTask | undefined =>
  isPictureTask(task) && !isOfOtherAccount(task) && (!request || task.model === request.model)
    ? task
    : undefined;
