// A small synthesiser. Times are in seconds and pitches in hertz.

const SAMPLE_RATE = 44_100;
const PEAK = 0.8;
/** The loudness of the loudest stretch, about that of speech. At the full peak a steady tone would drown the film. */
const MOST_RMS = 0.16;
const STRETCH_SAMPLES = 0.4 * SAMPLE_RATE;
const EDGE_SECONDS = 0.004;

/** Is asked once for each sample, in order, and may keep state between them. */
export type Signal = (time: number) => number;

const asSignal = (value: number | Signal): Signal => (typeof value === 'number' ? () => value : value);

/** A steady tone. With more `drive`, its shape goes from sine (0) towards square (several). */
export function tone(pitch: number | Signal, drive = 0): Signal {
  const pitchAt = asSignal(pitch);
  let phase = 0;
  return time => {
    phase += (2 * Math.PI * pitchAt(time)) / SAMPLE_RATE;
    return drive ? Math.tanh(drive * Math.sin(phase)) : Math.sin(phase);
  };
}

/** Noise around a pitch, the same at every build. A smaller `width` whistles more. */
export function noise(pitch: number | Signal, width = 1): Signal {
  const pitchAt = asSignal(pitch);
  let [seed, low, band] = [1, 0, 0];
  return time => {
    seed = (seed * 48_271) % 2_147_483_647;
    const step = 2 * Math.sin((Math.PI * pitchAt(time)) / SAMPLE_RATE);
    low += step * band;
    band += step * (seed / 2 ** 30 - 1 - low - width * band);
    return band;
  };
}

export const glide =
  (from: number, to: number, seconds: number): Signal =>
  time =>
    from * (to / from) ** Math.min(1, time / seconds);

export const fall =
  (seconds: number): Signal =>
  time =>
    Math.min(1, time / 0.001) * Math.exp(-time / seconds);

export const swell =
  (seconds: number): Signal =>
  time =>
    Math.sin(Math.PI * Math.min(1, time / seconds)) ** 2;

export const hold =
  (seconds: number): Signal =>
  time =>
    Math.max(0, Math.min(1, time / EDGE_SECONDS, (seconds - time) / EDGE_SECONDS));

export function shape(signal: Signal, level: number | Signal): Signal {
  const levelAt = asSignal(level);
  return time => signal(time) * levelAt(time);
}

export const mix =
  (...signals: Signal[]): Signal =>
  time =>
    signals.reduce((sum, signal) => sum + signal(time), 0);

/** A sound of its own at each of the starts. */
export function at(starts: number[], make: (index: number) => Signal): Signal {
  return mix(
    ...starts.map((start, index): Signal => {
      const signal = make(index);
      return time => (time < start ? 0 : signal(time - start));
    }),
  );
}

/** The factor that makes a sound as loud as its peak and its loudest stretch allow. */
function gainFor(samples: Float32Array): number {
  let [peak, energy, mostEnergy] = [0, 0, 0];
  for (const [index, sample] of samples.entries()) {
    peak = Math.max(peak, Math.abs(sample));
    energy += sample ** 2 - (samples[index - STRETCH_SAMPLES] ?? 0) ** 2;
    mostEnergy = Math.max(mostEnergy, energy);
  }
  return Math.min(PEAK / peak, MOST_RMS / Math.sqrt(mostEnergy / STRETCH_SAMPLES));
}

/** Mono and 16 bits, with no click at the ends. */
export function renderWav(signal: Signal, seconds: number): Uint8Array {
  const faded = shape(signal, hold(seconds));
  const samples = Float32Array.from({ length: Math.round(seconds * SAMPLE_RATE) }, (_, index) =>
    faded(index / SAMPLE_RATE),
  );
  const gain = 32_767 * gainFor(samples);
  const wav = Buffer.alloc(44 + samples.length * 2);
  wav.write('RIFF....WAVEfmt ');
  wav.writeUInt32LE(wav.length - 8, 4);
  const format = [16, 0x0001_0001, SAMPLE_RATE, SAMPLE_RATE * 2, 0x0010_0002];
  for (const [index, word] of format.entries()) wav.writeUInt32LE(word, 16 + index * 4);
  wav.write('data', 36);
  wav.writeUInt32LE(samples.length * 2, 40);
  for (const [index, sample] of samples.entries())
    wav.writeInt16LE(Math.round(sample * gain), 44 + index * 2);
  return wav;
}
