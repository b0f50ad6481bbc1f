import { startsAs } from '@/common/startsAs';

const signatures: readonly [start: string, extension: string][] = [
  ['RIFF????WAVE', 'wav'],
  ['OggS', 'ogg'],
  ['fLaC', 'flac'],
  ['????ftyp', 'm4a'],
  ['\x1aE\xdf\xa3', 'webm'],
  // MP3 begins almost the same.
  ['\xff\xf1', 'aac'],
  ['\xff\xf9', 'aac'],
];

/** Speech comes as MP3, and voices that were joined as something else. */
export const audioExtension = (bytes: Uint8Array): string =>
  signatures.find(([start]) => startsAs(bytes, start))?.[1] ?? 'mp3';
