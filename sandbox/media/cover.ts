import { runFfmpeg } from './ffmpeg';
import type { ReadSent } from './sent';

/** A picture, or the first frame of a film, at a size for lists. */
export async function makeCover(
  { source, isFilm }: { source: string; isFilm: boolean },
  read: ReadSent,
): Promise<Buffer> {
  const bytes = await read(source);
  if (!bytes) throw new Error(`nothing stands at ${source}`);
  const { default: sharp } = await import('sharp');
  const picture = isFilm
    ? await runFfmpeg(['-i', 'film', '-frames:v', '1'], 'frame.png', { film: bytes })
    : bytes;
  return sharp(picture)
    .rotate()
    .resize(480, 960, { fit: 'inside', withoutEnlargement: true })
    .flatten({ background: '#fff' })
    .jpeg({ quality: 80 })
    .toBuffer();
}
