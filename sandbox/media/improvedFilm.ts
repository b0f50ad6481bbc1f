import { inTurn } from './clip';
import { runFfmpeg } from './ffmpeg';
import type { ReadSent } from './sent';

interface ImprovedFilmWish {
  film?: string;
  /** The film's new short side; left out, the film gets twice its frame rate. */
  shortSide?: number;
}

/** The film itself, with its sound: larger, or with more frames. */
export async function makeImprovedFilm(
  { film, shortSide }: ImprovedFilmWish,
  read: ReadSent,
): Promise<Buffer> {
  const bytes = await read(film);
  if (!bytes) throw new Error('the film is gone');
  const filter = shortSide
    ? `scale=w='if(gte(iw,ih),-2,${shortSide})':h='if(gte(iw,ih),${shortSide},-2)'`
    : 'fps=source_fps*2';
  const args = [
    ...['-i', 'film', '-vf', filter, '-threads', '1'],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p'],
    ...['-c:a', 'aac', '-movflags', '+faststart'],
  ];
  return inTurn(() => runFfmpeg(args, 'improved.mp4', { film: bytes }));
}
