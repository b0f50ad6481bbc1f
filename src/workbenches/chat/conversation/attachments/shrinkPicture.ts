import { runMediaJob } from '@/models/media/runMediaJob';
import { seenByModels } from '@/models/media/scaleImage';
import { usualPictureBytes } from './travel';

/** A picture as a data URL that models take. Every question sends it again. */
export async function shrinkPicture(picture: Blob): Promise<string> {
  const request = { image: picture, target: seenByModels, type: 'image/jpeg', quality: 0.9 } as const;
  const always = picture.size > usualPictureBytes;
  // What this page can't decode, the model may.
  const shrunk = await runMediaJob('scale', { ...request, always }).catch(() => undefined);
  return runMediaJob('dataUrl', shrunk ?? (await runMediaJob('picture', picture)));
}
