import { runMediaJob } from '@/models/media/runMediaJob';
import { seenByModels } from '@/models/media/scaleImage';
import { usualPictureBytes } from './travel';

/** Makes a data URL of a picture that models accept. It is shrunk, since every question sends it again. */
export async function shrinkPicture(picture: Blob): Promise<string> {
  const request = { image: picture, target: seenByModels, type: 'image/jpeg', quality: 0.9 } as const;
  const always = picture.size > usualPictureBytes;
  // A picture that this page can't decode is sent unchanged: the model may read it.
  const shrunk = await runMediaJob('scale', { ...request, always }).catch(() => undefined);
  return runMediaJob('dataUrl', shrunk ?? (await runMediaJob('picture', picture)));
}
