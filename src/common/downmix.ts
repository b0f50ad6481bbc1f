export const MAX_DECODE_CHANNELS = 2;

/** The loudspeakers of a sound with so many channels, in the order of its channels. */
const layouts = ['', 'C', 'LR', 'LRC', 'LRlr', 'LRClr', 'LRC-lr', 'LRC-blr', 'LRC-lrlr'];

/** What each channel gives to the left and to the right. The deep rumble of the sixth channel is left out. */
const shares: Record<string, readonly [left: number, right: number]> = {
  L: [1, 0],
  R: [0, 1],
  C: [Math.SQRT1_2, Math.SQRT1_2],
  l: [Math.SQRT1_2, 0],
  r: [0, Math.SQRT1_2],
  b: [0.5, 0.5],
};

/** A film's speech often lies on its centre channel alone. One and two channels stay as they are. */
export function mixDown<Samples extends Float32Array>(
  channels: Samples[],
): (Samples | Float32Array<ArrayBuffer>)[] {
  if (channels.length <= MAX_DECODE_CHANNELS) return channels;
  const layout = layouts[channels.length] ?? 'LR';
  return [0, 1].map(side => {
    const mix = new Float32Array(channels[0]?.length ?? 0);
    channels.forEach((samples, index) => {
      const share = shares[layout[index] ?? '']?.[side];
      if (share)
        for (let at = 0; at < mix.length; at++) mix[at] = (mix[at] ?? 0) + (samples[at] ?? 0) * share;
    });
    return mix;
  });
}
