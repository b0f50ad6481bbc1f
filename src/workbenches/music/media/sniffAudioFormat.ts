import { createLog } from '@/common/log';
import type { AudioFormat, MusicAudioRef } from '../model/musicWork';

const log = createLog('music');

const textAt = (bytes: Uint8Array, start: number, length: number): string =>
  String.fromCharCode(...bytes.subarray(start, start + length));

/** Where the sound begins: behind the tag that holds title and cover. Its size is written in groups of seven bits. */
function soundStart(bytes: Uint8Array): number {
  if (textAt(bytes, 0, 3) !== 'ID3' || bytes.length < 10) return 0;
  const size = bytes.subarray(6, 10).reduce((sum, group) => sum * 128 + (group & 0x7f), 0);
  const hasFooter = ((bytes[5] ?? 0) & 0x10) !== 0;
  return 10 + size + (hasFooter ? 10 : 0);
}

/** The format of a sound's bytes; nothing when they begin like none of the formats. */
export function audioFormatOf(bytes: Uint8Array): AudioFormat | undefined {
  const start = soundStart(bytes);
  const head = bytes.subarray(start, start + 16);
  if (textAt(head, 0, 3) === 'ID3') return undefined;
  if (textAt(head, 4, 4) === 'ftyp') return 'm4a';
  if (textAt(head, 0, 4) === 'RIFF' && textAt(head, 8, 4) === 'WAVE') return 'wav';
  if (textAt(head, 0, 4) === 'fLaC') return 'flac';
  if (textAt(head, 0, 4) === 'OggS') return 'ogg';
  const [first, second = 0] = head;
  if (first !== 0xff || (second & 0xe0) !== 0xe0) return undefined;
  return (second & 0x06) === 0 ? 'aac' : 'mp3';
}

/** The sound with the format that its bytes tell, where they do. */
export async function sniffAudioFormat(
  audio: MusicAudioRef,
  readBytes?: (audio: MusicAudioRef) => Promise<Uint8Array>,
): Promise<MusicAudioRef> {
  if (!readBytes) return audio;
  try {
    const format = audioFormatOf(await readBytes(audio));
    return format ? { ...audio, format } : audio;
  } catch (error) {
    log.warn('参考音乐格式嗅探失败，按扩展名判定', error);
    return audio;
  }
}
