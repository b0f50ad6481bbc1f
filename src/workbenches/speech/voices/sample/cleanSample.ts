/*
 * Turns any audio that the browser can decode into a mono 48 kHz WAV, optionally cleaned. Both
 * exports start with decode and end with wavOf; denoiseVoiceSample puts highPass and then
 * gateNoise between them. The order matters: rumble left in would raise the levels by which the
 * gate tells noise from speech.
 */
import { toPcm16, wavFile } from '@/common/wav';
import { monoOf } from '@/models/transcription/splitAudio';

const sampleRate = 48_000;
const cutOffHertz = 80;

/** Takes out the rumble below any voice. */
function highPass(samples: Float32Array, rate: number): Float32Array {
  const time = 1 / (2 * Math.PI * cutOffHertz);
  // At 48 kHz, time is about 0.00199 s and alpha about 0.99, so slow changes fade while fast ones
  // pass nearly whole.
  const alpha = time / (time + 1 / rate);
  const passed = new Float32Array(samples.length);
  // Starting from the first sample keeps a constant offset from becoming a jump at the beginning.
  let before = samples[0] ?? 0;
  let last = 0;
  for (const [at, sample] of samples.entries()) {
    last = alpha * (last + sample - before);
    before = sample;
    passed[at] = last;
  }
  return passed;
}

function loudnessOf(frame: Float32Array): number {
  return Math.sqrt(frame.reduce((sum, sample) => sum + sample * sample, 0) / frame.length);
}

/** Silences what is as quiet as the quietest tenth: the noise between the words. */
export function gateNoise(samples: Float32Array, rate: number): Float32Array {
  // Frames of 20 ms: 960 samples at 48 kHz. The last one may be shorter.
  const length = Math.max(1, Math.floor(0.02 * rate));
  const frames = Array.from({ length: Math.ceil(samples.length / length) }, (_, at) =>
    samples.slice(at * length, (at + 1) * length),
  );
  const levels = frames.map(loudnessOf);
  const sorted = levels.toSorted((a, b) => a - b);
  const floor = sorted[Math.floor(0.1 * levels.length)] ?? 0;
  const loudest = sorted[Math.floor(0.9 * levels.length)] ?? 0;
  // Where nobody pauses, the quietest tenth is speech too.
  if (frames.length < 2 || floor <= 0 || loudest < 4 * floor) return samples;

  const gated = new Float32Array(samples.length);
  let gain = 1;
  for (const [at, frame] of frames.entries()) {
    // Closed up to twice the floor, fully open from four times; at three times the target is (3 -
    // 2) / 2 = 0.5.
    const target = Math.min(1, Math.max(0, ((levels[at] ?? 0) / floor - 2) / 2));
    // Opens quickly and closes slowly, so that word beginnings aren't cut and endings fade: 0,
    // 0.6, 0.84 upwards, but 1, 0.85, 0.72 downwards.
    gain += (target - gain) * (target > gain ? 0.6 : 0.15);
    gated.set(
      frame.map(sample => sample * gain),
      at * length,
    );
  }
  return gated;
}

async function decode(audio: Blob): Promise<Float32Array> {
  // Nothing is rendered here. The context only decodes, and decodeAudioData resamples to its rate.
  const context = new OfflineAudioContext(1, 1, sampleRate);
  const sound = await context.decodeAudioData(await audio.arrayBuffer()).catch(cause => {
    throw new Error('音频解码失败，请换一个文件', { cause });
  });
  return monoOf(sound);
}

const wavOf = (samples: Float32Array) => wavFile([toPcm16(samples)], sampleRate);

/** A mono WAV of the sample, without the noise around the voice. */
export async function denoiseVoiceSample(audio: Blob): Promise<Blob> {
  return wavOf(gateNoise(highPass(await decode(audio), sampleRate), sampleRate));
}

export const toMonoWav = async (audio: Blob): Promise<Blob> => wavOf(await decode(audio));
