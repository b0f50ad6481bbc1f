import { isPictureTask, type PictureTask } from '@/generation/panels/drawPicture';
import { isOfOtherAccount } from '@/models/tasks/storedTask';
import type { ComicProject } from '../../records';
import { chosenImageModel, comicImageModel } from './imageModel';

type Settings = Pick<ComicProject, 'settings'>;

/** A default that has changed, or a model that was withdrawn, is no choice of the user's. */
const hasChosenOther = (comic: Settings, model: string) =>
  chosenImageModel(comic) === comic.settings.imageModelId && comicImageModel(comic) !== model;

/**
 * The order that a document tells of, if this account can ask for it. For a comic's next picture it counts
 * unless the user has chosen another model since.
 */
export const knownTask = (task: unknown, comic?: Settings): PictureTask | undefined =>
  isPictureTask(task) && !isOfOtherAccount(task) && !(comic && hasChosenOther(comic, task.model))
    ? task
    : undefined;
