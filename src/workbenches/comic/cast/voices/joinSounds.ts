import { toPcm16, wavFile } from '@/common/wav';
import { monoOf } from '@/models/transcription/splitAudio';

/** Voices differ in their sample rates. */
const rate = 44_100;

/** One WAV of these sounds, one after the other. */
export async function joinSounds(sounds: readonly Blob[]): Promise<Blob> {
  const pieces: Int16Array<ArrayBuffer>[] = [];
  for (const sound of sounds) {
    const context = new OfflineAudioContext(1, 1, rate);
    pieces.push(toPcm16(monoOf(await context.decodeAudioData(await sound.arrayBuffer()))));
  }
  return wavFile(pieces, rate);
}
