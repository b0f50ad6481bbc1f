import { toPcm16, wavFile } from '@/common/wav';
import { monoOf } from '@/models/transcription/splitAudio';

/** Enough for speech, and small enough for the lip-sync service: 100 seconds in 5 MB. */
const rate = 24_000;

/** The lip-sync service takes no shorter voice. */
const shortestVoiceSec = 2;

/** The length that a voice gets: a shorter one than the services take is followed by silence. */
export const paddedVoiceSec = (seconds: number): number => Math.max(seconds, shortestVoiceSec);

async function decodeVoice(voice: Blob): Promise<Float32Array> {
  const context = new OfflineAudioContext(1, 1, rate);
  return monoOf(await context.decodeAudioData(await voice.arrayBuffer()));
}

const soundOf = (samples: Float32Array) => wavFile([toPcm16(samples)], rate);

/** The voice in one channel, with silence behind it where it is too short. */
export async function padVoiceWithSilence(voice: Blob): Promise<Blob> {
  const samples = await decodeVoice(voice);
  const padded = new Float32Array(Math.floor(paddedVoiceSec(samples.length / rate) * rate));
  padded.set(samples);
  return soundOf(padded);
}

/** Cuts spans out of the voice, in seconds. As WAV: an MP3 begins late for players that ignore its delay mark. */
export async function cutVoice(
  voice: Blob,
  spans: readonly { start: number; end: number }[],
): Promise<Blob[]> {
  const samples = await decodeVoice(voice);
  return spans.map(({ start, end }) =>
    soundOf(samples.subarray(Math.round(start * rate), Math.round(end * rate))),
  );
}
