import { isPictureTask, type PictureTask } from '@/generation/panels/drawPicture';
import { isOfOtherAccount } from '@/models/tasks/storedTask';
import type { ComicProject } from '../../records';
import { chosenImageModel, comicImageModel } from './imageModel';

type Settings = Pick<ComicProject, 'settings'>;

/** Whether the user has chosen another model since. A changed default or a withdrawn model is no choice of his. */
const hasChosenOther = (comic: Settings, model: string) =>
  chosenImageModel(comic) === comic.settings.imageModelId && comicImageModel(comic) !== model;

/**
 * The order that a document remembers, if this account can ask for it. With a comic given, the order counts only while
 * the user hasn't chosen another model since.
 */
export const knownTask = (task: unknown, comic?: Settings): PictureTask | undefined =>
  isPictureTask(task) && !isOfOtherAccount(task) && !(comic && hasChosenOther(comic, task.model))
    ? task
    : undefined;
