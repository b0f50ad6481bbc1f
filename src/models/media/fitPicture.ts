import { runMediaJob } from './runMediaJob';

export interface PictureFit {
  maxEdge?: number;
  maxPixels?: number;
  /** The service takes no transparency. */
  isFlat?: boolean;
}

/** A picture as models take it (see `toModelPicture`), within what one of them takes. */
export async function fitPicture(file: Blob, fit?: PictureFit): Promise<Blob> {
  const image = await runMediaJob('picture', file);
  if (!fit) return image;
  const { maxEdge = Infinity, maxPixels, isFlat } = fit;
  const request = { image, target: { maxEdge, maxPixels }, type: 'image/jpeg', quality: 0.92 } as const;
  const always = isFlat && image.type !== 'image/jpeg';
  // The service may be able to decode a picture that this page can't.
  return (await runMediaJob('scale', { ...request, always }).catch(() => undefined)) ?? image;
}
