/** Left and right, of the same length. */
export type Stereo = [left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>];

/** Answers the next so many frames of a sound, and silence after its end. One call at a time. */
export type ReadSound = (frames: number) => Promise<Stereo>;

export function silence(frames: number): Stereo {
  return [new Float32Array(frames), new Float32Array(frames)];
}

/** The largest absolute sample from `start` up to `end`. */
export function peakAmplitude(samples: Float32Array, start = 0, end = samples.length): number {
  let peak = 0;
  for (let index = start; index < end; index++) {
    const level = Math.abs(samples[index] ?? 0);
    if (level > peak) peak = level;
  }
  return peak;
}

export function toAudioBuffer(sound: Stereo, sampleRate: number): AudioBuffer {
  const buffer = new AudioBuffer({ numberOfChannels: 2, length: sound[0].length, sampleRate });
  buffer.copyToChannel(sound[0], 0);
  buffer.copyToChannel(sound[1], 1);
  return buffer;
}
