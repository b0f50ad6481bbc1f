import type { Ffmpeg } from './ffmpeg';

/**
 * The filter that leaves a sound no more channels than one of these layouts has. Whole numbers make ffmpeg share the
 * room out when it mixes channels: with others the sum is louder than a file can hold, and its peaks are cut off.
 */
export const fewerChannels = (layouts: 'mono' | 'stereo' | 'mono|stereo'): string =>
  `aformat=sample_fmts=s16p|s16:channel_layouts=${layouts}`;

/** The filter that makes a file's sound stereo, as loud as it is. ffmpeg itself doubles one channel at 0.7 each. */
export async function asStereo(ffmpeg: Ffmpeg, path: string): Promise<string> {
  const sounds = (await ffmpeg.describe(path)).match(/: Audio:.*/g) ?? [];
  const isMono = sounds.length > 0 && sounds.every(sound => /, (mono|1 channels)\b/.test(sound));
  return isMono ? 'pan=stereo|c0=c0|c1=c0' : fewerChannels('stereo');
}
