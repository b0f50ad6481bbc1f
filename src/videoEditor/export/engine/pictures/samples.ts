import type { VideoSample } from 'mediabunny';
import type { CanvasSize } from '../../../model/project';
import { hasSameSize } from '../../../render/compositor/surfaces';
import { fromRec601 } from './conversions';
import { createYuvPicture, type YuvPicture } from './yuv';

const storedSize = ({ codedWidth, codedHeight }: VideoSample) => ({ width: codedWidth, height: codedHeight });

const isRec601 = ({ colorSpace }: VideoSample) => ['smpte170m', 'bt470bg'].includes(colorSpace.matrix ?? '');

/** Whether `copySample` makes a picture of that size of a decoded frame. */
export function isYuvSample(sample: VideoSample, size: CanvasSize): boolean {
  const { primaries, transfer, matrix, fullRange } = sample.colorSpace;
  return (
    (sample.format === 'I420' || sample.format === 'NV12') &&
    hasSameSize({ width: sample.squarePixelWidth, height: sample.squarePixelHeight }, storedSize(sample)) &&
    hasSameSize({ width: sample.displayWidth, height: sample.displayHeight }, size) &&
    !sample.flip &&
    !fullRange &&
    ((matrix ?? 'bt709') === 'bt709' || isRec601(sample)) &&
    // Rec. 709 and SMPTE 170M hardly differ in these, and players don't tell them apart.
    [primaries, transfer].every(name => ['bt709', 'smpte170m'].includes(name ?? 'bt709'))
  );
}

/** Whether such a frame has the form of a `YuvPicture` as it is, down to its tags. */
export function needsNoCopy({ format, rotation, colorSpace }: VideoSample): boolean {
  const { primaries, transfer, matrix } = colorSpace;
  return format === 'I420' && rotation === 0 && [primaries, transfer, matrix].every(name => name === 'bt709');
}

async function copyAsStored(sample: VideoSample, { bytes, luma, blue, red }: YuvPicture): Promise<void> {
  await sample.copyTo(bytes);
  if (sample.format !== 'NV12') return;
  // Hardware decoders give the two chromas in pairs.
  const pairs = bytes.slice(luma.length);
  for (let cell = 0; cell < blue.length; cell++) {
    blue[cell] = pairs[2 * cell] as number;
    red[cell] = pairs[2 * cell + 1] as number;
  }
}

/** Clockwise. `width` is the target's. */
function turnPlane(source: Uint8Array, target: Uint8Array, width: number, degrees: 90 | 180 | 270): void {
  const height = target.length / width;
  // Where the target's first sample lies in the source, and how far the next to its right and the next below.
  const { first, right, down } = {
    90: { first: source.length - height, right: -height, down: 1 },
    180: { first: source.length - 1, right: -1, down: -width },
    270: { first: height - 1, right: height, down: -1 },
  }[degrees];
  for (let y = 0, to = 0; y < height; y++) {
    for (let x = 0, from = first + y * down; x < width; x++, from += right)
      target[to++] = source[from] as number;
  }
}

/** Phones store their films sideways. */
async function copyUpright(sample: VideoSample, picture: YuvPicture): Promise<void> {
  const { rotation } = sample;
  if (rotation === 0) return copyAsStored(sample, picture);
  const stored = createYuvPicture(storedSize(sample));
  await copyAsStored(sample, stored);
  turnPlane(stored.luma, picture.luma, picture.width, rotation);
  turnPlane(stored.blue, picture.blue, picture.cellsAcross, rotation);
  turnPlane(stored.red, picture.red, picture.cellsAcross, rotation);
}

export async function copySample(sample: VideoSample, picture: YuvPicture): Promise<void> {
  await copyUpright(sample, picture);
  if (isRec601(sample)) fromRec601(picture);
}
