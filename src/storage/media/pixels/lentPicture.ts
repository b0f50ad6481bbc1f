/** A picture on its way into a worker. */
export type LentPicture = ImageBitmap | VideoFrame;

/**
 * A picture for a worker, which its owner keeps and uses meanwhile. A frame shares the pixels; a bitmap that others hold
 * too would be copied as it is sent, on the page's thread.
 */
export const lendPicture = async (picture: ImageBitmap): Promise<LentPicture> =>
  typeof VideoFrame === 'undefined' ? createImageBitmap(picture) : new VideoFrame(picture, { timestamp: 0 });

/** The worker's side, which closes the picture. */
export async function takePicture(lent: LentPicture): Promise<ImageBitmap> {
  if (lent instanceof ImageBitmap) return lent;
  try {
    return await createImageBitmap(lent);
  } finally {
    lent.close();
  }
}
