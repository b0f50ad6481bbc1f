import { neighbours } from '../neighbours';

/**
 * A picture that was chosen from a list, as its node shows it now: a poster may have been changed since. Nothing when it
 * can't be drawn, which the user has read.
 */
export async function pictureNow(url: string, nodeId = ''): Promise<string | undefined> {
  const latest = await neighbours.drawPictures([nodeId]);
  return latest?.(url, nodeId);
}
