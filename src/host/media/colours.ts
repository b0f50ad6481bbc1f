import { evenSize, type Ffmpeg, localInput } from './ffmpeg';

/** Skin and greys stay as they are; only what is brighter than white paper is pressed together. */
const toneMapping = [
  // The next one refuses odd sides.
  evenSize,
  'zscale=t=linear:npl=203',
  'format=gbrpf32le',
  'zscale=p=bt709',
  'tonemap=mobius:param=0.8:desat=0',
  'zscale=t=bt709:m=bt709:r=tv',
  'format=yuv420p',
];

/** Whether tones can be mapped: not every ffmpeg has these filters, and not every film says all that they ask. */
const canMapTones = (ffmpeg: Ffmpeg, film: string) =>
  ffmpeg.run([...localInput(film), '-frames:v', '1', '-vf', toneMapping.join(','), '-f', 'null', '-']).then(
    () => true,
    () => false,
  );

/** How a film's colours are written. Where it doesn't say so, players go by its height, which its copy may not have. */
export function readColourMatrix(description: string) {
  const [, notes = '', height] =
    /\bVideo:.*\byuvj?4\d\dp\w*(?:\((.*?)\))?, \d+x(\d+)/.exec(description) ?? [];
  const isGuessed = height !== undefined && !/bt|smpte|fcc/.test(notes);
  const isOld = isGuessed ? Number(height) < 720 : /^(tv, |pc, )?(bt470bg|smpte170m)\b/.test(notes);
  return { matrix: isOld ? 'smpte170m' : 'bt709', isGuessed };
}

/** The filters after which a film's pictures have the colours that players show, for whatever is made of them. */
export async function shownColours(ffmpeg: Ffmpeg, film: string): Promise<string[]> {
  const description = await ffmpeg.describe(film);
  if (/\bVideo:.*(arib-std-b67|smpte2084)/.test(description))
    return (await canMapTones(ffmpeg, film)) ? toneMapping : [];
  const { matrix, isGuessed } = readColourMatrix(description);
  // Players guess again where any of the three is missing.
  const names = ['colorspace', 'color_primaries', 'color_trc'].map(name => `${name}=${matrix}`);
  return isGuessed ? [`setparams=${names.join(':')}`] : [];
}

/** For the `scale` filter before a JPEG, which can't say how its colours are written. */
export const asJpeg = 'out_color_matrix=bt601:out_range=pc';

/** For the `scale` filter before a film that says so, with `colourTags`. */
export const filmColours = 'out_color_matrix=bt709:out_range=tv';
export const colourTags = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];

/** Makes a film of one picture. It is decoded once: reading a damaged one again and again would never end. */
export const stillFilm = [
  '-vf',
  // A picture with a palette would go its own way, and come out in other colours.
  `format=gbrap,${evenSize}:${filmColours},format=yuv420p,loop=-1:1,setpts=N/25/TB`,
  ...['-r', '25', ...colourTags],
];
