import { songAudioExtension } from './labels';
import type { MusicAudioRef } from './musicWork';

/** The formats that the makers take for a reference or a voice. */
const uploadFormats = ['mp3', 'm4a', 'wav'];

export const acceptsUpload = (audio: MusicAudioRef): boolean =>
  uploadFormats.includes(songAudioExtension(audio));

export const largestUpload = 10 * 1024 * 1024;
