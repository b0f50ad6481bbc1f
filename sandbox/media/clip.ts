import { runFfmpeg } from './ffmpeg';
import { makePicture } from './picture';

export interface ClipWish {
  seconds: number;
  width: number;
  height: number;
  /** Without it the file has no sound track. */
  sound: boolean;
  prompt: string;
  references: number;
}

/** A short film of the asked length: the prompt's picture, with a bar that moves so that every frame differs. */
export async function makeClip({ seconds, sound, ...picture }: ClipWish): Promise<Buffer> {
  // Encoders want even sides; practice needs no large ones.
  const scale = Math.min(1, 1280 / Math.max(picture.width, picture.height));
  const even = (side: number) => Math.max(2, Math.round((side * scale) / 2) * 2);
  const [width, height] = [even(picture.width), even(picture.height)];
  const still = await makePicture({ ...picture, width, height });
  const bar = `drawbox=x='mod(t*${Math.ceil(width / 4)},iw)':y=0:w=${Math.ceil(width / 40)}:h=ih:color=white@0.25:t=fill`;
  const tone = `sine=frequency=${220 + (picture.prompt.length % 12) * 20}:duration=${seconds}`;
  return runFfmpeg(
    [
      ...['-framerate', '24', '-i', 'still.png'],
      ...(sound ? ['-f', 'lavfi', '-i', tone, '-c:a', 'aac', '-b:a', '96k'] : []),
      ...['-t', String(seconds), '-vf', `loop=-1:1,${bar}`],
      ...['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-movflags', '+faststart'],
    ],
    'clip.mp4',
    { 'still.png': still },
  );
}
