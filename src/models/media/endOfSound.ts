import { toPcm16, wavFile } from '@/common/wav';
import { monoOf } from '../transcription/splitAudio';

const rate = 48_000;

/** The last seconds of a sound, as a mono WAV: what goes on from it sounds like its end. */
export async function endOfSound(sound: Blob, seconds: number): Promise<File> {
  const decoded = await new OfflineAudioContext(1, 1, rate).decodeAudioData(await sound.arrayBuffer());
  const end = monoOf(decoded).subarray(-seconds * rate);
  return new File([wavFile([toPcm16(end)], rate)], 'sound.wav', { type: 'audio/wav' });
}
