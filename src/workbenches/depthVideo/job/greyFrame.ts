export interface DepthRange {
  low: number;
  high: number;
}

/** The range of a frame's depths, without single stray values. */
function ownRange(values: Float32Array): DepthRange {
  const step = Math.max(1, Math.floor(values.length / 8192));
  const samples = Float32Array.from(
    { length: Math.ceil(values.length / step) },
    (_, at) => values[at * step] ?? 0,
  );
  samples.sort();
  const at = (share: number) => samples[Math.floor(share * (samples.length - 1))] ?? 0;
  return { low: at(0.01), high: at(0.99) };
}

/** The change of the range, as a share of it, that must be a cut: no camera moves that much between two frames. */
const cutShare = 0.5;

const isCut = (before: DepthRange, now: DepthRange) =>
  Math.max(Math.abs(before.low - now.low), Math.abs(before.high - now.high)) >
  cutShare * Math.max(before.high - before.low, now.high - now.low);

/** Adjusts the range slowly from that of the previous frame, or the film would flicker. After a cut it starts anew. */
export function smoothRange(values: Float32Array, previous: DepthRange | undefined): DepthRange {
  const own = ownRange(values);
  if (!previous || isCut(previous, own)) return own;
  const blend = (before: number, now: number) => 0.7 * before + 0.3 * now;
  return { low: blend(previous.low, own.low), high: blend(previous.high, own.high) };
}

/** Converts depths to grey pixels, one byte for each. */
export function toGreyPixels(values: Float32Array, { low, high }: DepthRange): Uint8Array {
  const span = Math.max(high - low, 1e-6);
  return Uint8Array.from(values, value => Math.round(255 * Math.min(1, Math.max(0, (value - low) / span))));
}
