// Every frame of an export reaches the encoder in one form, the one that most films are decoded to. The browser's own
// conversions won't do: to RGB it is off by up to 10 in blue, and from RGB it writes the full range, so colours would
// jump wherever a painted frame follows a decoded one.
import { VideoSample } from 'mediabunny';
import type { CanvasSize } from '../../../model/project';

/** 8 bits, 4:2:0, Rec. 709 in the limited range. A cell is the two by two pixels that share their chroma. */
export interface YuvPicture extends CanvasSize {
  /** The three planes, and up to three bytes that fill the last word. */
  bytes: Uint8Array<ArrayBuffer>;
  luma: Uint8Array;
  blue: Uint8Array;
  red: Uint8Array;
  cellsAcross: number;
}

const REC_709 = { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false } as const;

export function createYuvPicture({ width, height }: CanvasSize): YuvPicture {
  const cellsAcross = Math.ceil(width / 2);
  const pixels = width * height;
  const cells = cellsAcross * Math.ceil(height / 2);
  const bytes = new Uint8Array(Math.ceil((pixels + 2 * cells) / 4) * 4);
  const [luma, blue, red] = [
    bytes.subarray(0, pixels),
    bytes.subarray(pixels, pixels + cells),
    bytes.subarray(pixels + cells, pixels + 2 * cells),
  ];
  return { width, height, bytes, luma, blue, red, cellsAcross };
}

/** A copy. The time is in seconds. */
export function toSample({ bytes, width, height }: YuvPicture, timestamp = 0): VideoSample {
  const init = { codedWidth: width, codedHeight: height, colorSpace: REC_709, timestamp: 0 };
  return new VideoSample(new VideoFrame(bytes, { ...init, format: 'I420' }), { timestamp });
}

/** Lays one picture over another. YUV is linear in RGB, so this is the mix that painting gives. */
export function mixInto(below: YuvPicture, above: YuvPicture, opacity: number): void {
  const [target, source] = [new Int32Array(below.bytes.buffer), new Int32Array(above.bytes.buffer)];
  const share = Math.round(Math.min(1, opacity) * 256);
  // Two bytes at a time, each with the 16 bits that its product needs.
  const mix = (a: number, b: number) =>
    (Math.imul(a & 0x00ff00ff, 256 - share) + Math.imul(b & 0x00ff00ff, share) + 0x00800080) & 0xff00ff00;
  for (let word = 0; word < target.length; word++) {
    const [a, b] = [target[word] as number, source[word] as number];
    target[word] = (mix(a, b) >>> 8) | mix(a >>> 8, b >>> 8);
  }
}
