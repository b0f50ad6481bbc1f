import { mixDown } from '@/common/downmix';
import { toPcm16, wavFile } from '@/common/wav';

export interface AudioPart {
  /** A mono WAV. */
  audio: Blob;
  offsetSec: number;
  durationSec: number;
}

const asrRate = 16_000;
/** The service takes no longer file. */
const longestPartSeconds = 140;
/** A part ends within its last seconds. */
const searchedSeconds = 20;
const framesOfPause = 30;
const isAudible = (sample: number) => Math.abs(sample) > 0.001;

/** The sample in the middle of the quietest 300 ms; of equally quiet ones, the last. */
export function findQuietestPoint(samples: Float32Array, rate: number): number {
  const frame = Math.max(1, Math.round(0.01 * rate));
  const energies = Array.from({ length: Math.floor(samples.length / frame) }, (_, at) =>
    samples.subarray(at * frame, (at + 1) * frame).reduce((sum, sample) => sum + sample * sample, 0),
  );
  let quietest = { at: 0, energy: Infinity };
  for (let at = 0; at + framesOfPause <= energies.length; at++) {
    const energy = energies.slice(at, at + framesOfPause).reduce((sum, part) => sum + part);
    if (energy <= quietest.energy) quietest = { at, energy };
  }
  return (quietest.at + framesOfPause / 2) * frame;
}

/** Cuts in pauses, so that no word is cut in two. Silent parts are left out: they would be paid for too. */
export function splitSamples(samples: Float32Array, rate: number): AudioPart[] {
  const parts: AudioPart[] = [];
  for (let start = 0, end = 0; start < samples.length; start = end) {
    const limit = start + longestPartSeconds * rate;
    const from = limit - searchedSeconds * rate;
    end =
      limit < samples.length ? from + findQuietestPoint(samples.subarray(from, limit), rate) : samples.length;
    const part = samples.subarray(start, end);
    if (!part.some(isAudible)) continue;
    parts.push({
      audio: wavFile([toPcm16(part)], rate),
      offsetSec: start / rate,
      durationSec: part.length / rate,
    });
  }
  return parts;
}

export function monoOf(sound: AudioBuffer): Float32Array {
  const channels = Array.from({ length: sound.numberOfChannels }, (_, channel) =>
    sound.getChannelData(channel),
  );
  const [left = new Float32Array(), right] = mixDown(channels);
  return right ? left.map((sample, at) => (sample + (right[at] ?? 0)) / 2) : left;
}

/** Speech of any length and format, in the parts that the service takes. */
export async function splitAudioForAsr(audio: Blob): Promise<AudioPart[]> {
  const sound = await new OfflineAudioContext(1, 1, asrRate)
    .decodeAudioData(await audio.arrayBuffer())
    .catch(cause => {
      throw new Error('配音解码失败，无法切段识别字幕，请重新生成配音后重试', { cause });
    });
  return splitSamples(monoOf(sound), sound.sampleRate);
}
