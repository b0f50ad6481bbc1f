import type { SandboxContext } from '../context';
import { frameOf, isShapeOpen } from '../media/frame';
import type { PictureWish } from '../media/picture';
import { fingerprint, type SandboxRequest, type SentFile } from '../router';

/**
 * Notes pictures that the caller was charged for, whether they are answered at once or asked for later. `body` is what
 * was paid for. The task's address is that of the first picture.
 */
export function startPictures(
  { tasks, media }: SandboxContext,
  request: SandboxRequest,
  body: unknown,
  wish: PictureWish,
  count = 1,
) {
  // A model never paints the same picture twice.
  const asked = fingerprint(body);
  const earlier = tasks.countOf(asked) * count;
  const wishes = Array.from({ length: count }, (_, index) => ({ ...wish, index: earlier + index }));
  const urls = wishes.map(one => media.add(request.origin, one.format ?? 'png', 'picture', one));
  return { task: tasks.start(request.path, body, urls[0] ?? ''), wishes, urls };
}

/** The fields by which requests of the image routes describe their picture. Each route uses some of them. */
export interface PictureFields {
  prompt: string;
  /** Pixels, or a ratio. */
  size?: string;
  /** "2K" */
  imageSize?: string;
  aspectRatio?: string;
  output_format?: PictureWish['format'];
  image?: string | readonly (string | SentFile)[];
}

export function wishOf({ prompt, size, imageSize = '1K', aspectRatio, ...body }: PictureFields): PictureWish {
  const shape = [aspectRatio, size].find(asked => !isShapeOpen(asked));
  return {
    ...frameOf(!size || size.includes(':') ? imageSize : size, shape ?? '1:1'),
    prompt,
    references: [body.image ?? []].flat().length,
    format: body.output_format,
    isShapedAsSource: !shape,
  };
}
