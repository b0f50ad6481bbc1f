/*
 * Compares a typed name in its normalized form with the stored ones; exceptId lets an image keep
 * its own name.
 */
import { normalizeAvatarName } from '../../names';
import type { StudioImage } from '../records';

export const imageNameTaken = '这个名字已经有人像图在用了，换一个吧。';

export const isImageNameTaken = (name: string, images: readonly StudioImage[], exceptId?: string): boolean =>
  images.some(image => image.id !== exceptId && image.name === normalizeAvatarName(name));
