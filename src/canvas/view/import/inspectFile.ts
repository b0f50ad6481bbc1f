import { fitMediaNodeSize } from '@/canvas/model/mediaSize';
import type { Size } from '@/canvas/model/records';
import { mediaKindForExtension } from '@/common/mediaTypes';
import { isSoundAlone } from '@/models/media/probes';
import { mediaExtensionForType, mediaExtensionOf, type StoredMediaKind } from '@/storage/assets/persistMedia';
import { readImageBlobSize } from '@/storage/media/naturalSize';

/** A file that can become a node. */
export interface MediaSource {
  file: File;
  kind: StoredMediaKind;
  extension: string;
  /** The size of the file's node, where that is known before the medium is shown. */
  size?: Size;
}

/**
 * Whether a file is text, such as an error page that was saved under a film's name. Every media container begins with
 * some small numbers, which no text has.
 */
async function isPlainText(file: File): Promise<boolean> {
  const start = new Uint8Array(await file.slice(0, 1024).arrayBuffer());
  return start.every(byte => byte >= 9);
}

/** Answers the medium in a file, or the reason why it can't be imported. */
export async function inspectFile(file: File): Promise<MediaSource | string> {
  const extension = mediaExtensionOf(file.name) ?? mediaExtensionForType(file.type);
  if (!extension) {
    const isMedium =
      /^(image|video|audio)\//.test(file.type) || /\.(amr|3gp|3g2|wma|wmv|flv|aiff?|caf)$/i.test(file.name);
    return `「${file.name}」${isMedium ? '格式不受支持' : '不是图片、视频或音频'}，无法导入`;
  }
  if (file.size === 0) return `「${file.name}」是空文件，无法导入`;
  // Some containers hold either a film or a sound.
  const kind = file.type.startsWith('audio/')
    ? 'audio'
    : (mediaKindForExtension(extension) as StoredMediaKind);
  if (kind !== 'image') {
    const isDamaged = await isPlainText(file).catch(() => true);
    if (isDamaged) return `「${file.name}」已损坏或格式不受支持，无法导入`;
    // Other containers hide a picture whose codec isn't known.
    const isVoice = kind === 'video' && /^(mp4|webm)$/.test(extension) && (await isSoundAlone(file));
    if (isVoice) return { file, kind: 'audio', extension: extension.replace('mp4', 'm4a') };
    return { file, kind, extension };
  }
  const pixels = await readImageBlobSize(file).catch(() => undefined);
  if (!pixels) return `「${file.name}」已损坏或格式不受支持，请转成 PNG 或 JPG 后再导入`;
  return { file, kind, extension, size: fitMediaNodeSize(pixels.width, pixels.height) };
}

/** Fails with a text for the user where a file is no picture that the studio can show. */
export async function checkPicture(file: File): Promise<void> {
  const found = await inspectFile(file);
  if (typeof found === 'string') throw new Error(found);
  if (found.kind !== 'image') throw new Error(`「${file.name}」不是图片，请换一个文件`);
}
