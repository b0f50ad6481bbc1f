import { runMediaJob } from '@/models/media/runMediaJob';
import { usualPictureBytes } from './travel';

const maxEdge = 2048;

/** A picture as a data URL that models take: every question sends it again, and they see no more in a larger one. */
export async function shrinkPicture(picture: Blob): Promise<string> {
  const request = { image: picture, target: { maxEdge }, type: 'image/jpeg', quality: 0.9 } as const;
  const always = picture.size > usualPictureBytes;
  // What this page can't decode, the model may.
  const shrunk = await runMediaJob('scale', { ...request, always }).catch(() => undefined);
  return runMediaJob('dataUrl', shrunk ?? (await runMediaJob('picture', picture)));
}
