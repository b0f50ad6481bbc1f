import type { SandboxContext } from '../context';
import { Refusal } from '../refusal';
import { isStandIn, type Measured, measure } from './measure';

/** A service's limits for one kind of medium. */
export interface MediaLimits {
  /** The file has to be in one of these formats. */
  formats?: readonly string[];
  megabytes?: number;
  edge?: readonly [least: number, most: number];
  /** Width times height. */
  pixels?: readonly [least: number, most: number];
  /** Width to height. */
  ratio?: readonly [least: number, most: number];
  seconds?: readonly [least: number, most: number];
  framesPerSecond?: readonly [least: number, most: number];
  takesTransparency?: false;
}

/** Wan's models refuse other pictures. The newer ones take smaller and larger ones. */
export const wanPictures = (model: string): MediaLimits => ({
  formats: ['jpeg', 'png', 'bmp', 'webp'],
  megabytes: 10,
  edge: /^wan-?2\.[56]/.test(model) ? [360, 2000] : [240, 8000],
  takesTransparency: false,
});

const isWithin = (
  value: number | undefined,
  [least, most]: readonly [number, number] = [0, Infinity],
  slack = 0,
) => value === undefined || (value >= least - slack && value <= most + slack);

function problemOf(medium: Measured, limits: MediaLimits): string | undefined {
  const { width = 0, height = 0, seconds, framesPerSecond } = medium;
  const sides = width ? [width, height] : [];
  if (limits.formats && !medium.format.split(',').some(name => limits.formats?.includes(name))) {
    return `the format ${medium.format} is not supported`;
  }
  if (medium.bytes > (limits.megabytes ?? Infinity) * 1024 * 1024)
    return `the file is larger than ${limits.megabytes} MB`;
  if (!sides.every(side => isWithin(side, limits.edge))) {
    return `the side length must be between ${limits.edge?.join(' and ')} px, and is ${width}x${height}`;
  }
  if (width && !isWithin(width * height, limits.pixels)) {
    return `the pixel count must be between ${limits.pixels?.join(' and ')}, and is ${width * height}`;
  }
  if (width && !isWithin(width / height, limits.ratio, 0.001)) {
    return `the aspect ratio must be between ${limits.ratio?.join(' and ')}, and is ${(width / height).toFixed(2)}`;
  }
  if (!isWithin(seconds, limits.seconds, 0.2)) {
    return `the duration must be between ${limits.seconds?.join(' and ')} s, and is ${seconds}`;
  }
  if (!isWithin(framesPerSecond, limits.framesPerSecond, 0.5)) {
    return `the frame rate must be between ${limits.framesPerSecond?.join(' and ')}, and is ${framesPerSecond}`;
  }
  return limits.takesTransparency === false && medium.isTransparent
    ? 'transparency is not supported'
    : undefined;
}

/** Fetches media as the service would, and refuses what it doesn't take. What lies elsewhere can't be fetched here. */
export async function checkMedia(
  { media }: Pick<SandboxContext, 'media'>,
  sent: readonly string[],
  limits: MediaLimits,
  code = 'InvalidParameter',
): Promise<Measured[]> {
  const measured: Measured[] = [];
  for (const [place, address] of sent.entries()) {
    const bytes = await media.read(media.keepSent(address));
    if (!bytes || isStandIn(bytes)) continue;
    const medium = await measure(bytes);
    const problem = medium ? problemOf(medium, limits) : 'the file can not be decoded';
    if (problem)
      throw new Refusal(
        `The parameter content[${place}] specified in the request is not valid: ${problem}`,
        400,
        code,
      );
    if (medium) measured.push(medium);
  }
  return measured;
}
