import { runWorkerJob } from '@/common/workerJob';
import { measureMediaDuration } from '@/models/media/probes';
import { monoOf } from '@/models/transcription/splitAudio';
import { readAddressBlob } from '@/storage/media/assetBytes';
import type { MusicAudioRef } from '../../model/musicWork';
import { readOpening } from './readOpening';
import type { TempoRequest } from './tempo.worker';

/** Enough for a beat, and a quarter of what the full rate takes in memory. */
const analysisRate = 11_025;

/** In seconds. Of a longer recording only the opening is decoded. */
const longestWhole = 10 * 60;
const openingLength = 5 * 60;

export interface SoundAnalysis {
  durationSec?: number;
  /** Null when no beat was found; absent when the sound couldn't be read for one. */
  bpm?: number | null;
}

const startWorker = () => new Worker(new URL('./tempo.worker.ts', import.meta.url), { type: 'module' });

const measureTempo = (samples: Float32Array, sampleRate: number): Promise<number | null> =>
  runWorkerJob<TempoRequest, number | null>(
    startWorker,
    { samples, sampleRate },
    { transfer: [samples.buffer as ArrayBuffer] },
  );

/** Length and tempo of a sound's bytes. */
export async function analyzeAudioTempo(
  bytes: ArrayBuffer,
): Promise<{ durationSec: number; bpm: number | null }> {
  const sound = await new OfflineAudioContext(1, 1, analysisRate).decodeAudioData(bytes).catch(cause => {
    throw new Error('音频解码失败', { cause });
  });
  // A copy: the buffer's own samples can't leave the page.
  const bpm = await measureTempo(monoOf(sound).slice(), sound.sampleRate);
  return { durationSec: sound.duration, bpm };
}

/** Measures length and tempo. Sound that plays but can't be decoded has a length only; unplayable sound fails. */
export async function analyzeAudio({ assetUrl }: Pick<MusicAudioRef, 'assetUrl'>): Promise<SoundAnalysis> {
  const measured = await measureMediaDuration(assetUrl, 'audio').catch(() => undefined);
  const seconds = measured && Number.isFinite(measured) && measured > 0 ? measured : undefined;
  try {
    const blob = await readAddressBlob(assetUrl, 'audio/mpeg');
    if (!seconds || seconds <= longestWhole) return await analyzeAudioTempo(await blob.arrayBuffer());
    const { samples, sampleRate } = await readOpening(blob, openingLength, analysisRate);
    return { durationSec: seconds, bpm: await measureTempo(samples, sampleRate) };
  } catch (error) {
    if (measured === undefined) throw error;
    return { ...(seconds && { durationSec: seconds }) };
  }
}
