import { canEncodeAudio } from 'mediabunny';

/** Encoders for codecs that some browsers read but don't write. Each is large, and loads only there. */
const encoders = {
  aac: async () => (await import('@mediabunny/aac-encoder')).registerAacEncoder(),
  mp3: async () => (await import('@mediabunny/mp3-encoder')).registerMp3Encoder(),
};

/** Call it before a sound of this codec is written. */
export async function ensureSoundEncoder(codec: keyof typeof encoders): Promise<void> {
  if (!(await canEncodeAudio(codec))) await encoders[codec]();
}
