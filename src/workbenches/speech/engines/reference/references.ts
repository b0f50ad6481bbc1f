import { toast } from '@/kit/dialogs/toast';
import { probeMediaSeconds } from '@/models/media/probes';
import { seedAudioLimits } from '@/models/speech/seedAudio';
import { persistLibraryMedia, persistMediaBytes } from '@/storage/assets/persistMedia';
import type { ReferenceItem } from '../seed/records';
import { referenceDocument, referencesOf } from './referenceDocument';

const mostBytes = 10 * 1024 * 1024;
export const mostSeconds = 30;

/** Adds it to its kind, or says why not. A picture takes the place of the last one. */
export function addReference(item: ReferenceItem): boolean {
  const { refItems } = referenceDocument.read();
  const sounds = referencesOf(refItems, 'standard');
  if (item.kind === 'image') {
    referenceDocument.change({ refItems: [...sounds, item] });
    return true;
  }
  const refusal = sounds.some(({ id }) => id === item.id)
    ? `「${item.name}」已经在清单里了`
    : sounds.length >= seedAudioLimits.audios &&
      `最多 ${seedAudioLimits.audios} 条参考音频，请先移除一条再加`;
  if (refusal) toast.info(refusal);
  else referenceDocument.change({ refItems: [...refItems, item] });
  return !refusal;
}

/** Fails, with words for the user, for a sound that the service would refuse. */
export async function checkSound(url: string, name: string, knownSeconds?: number): Promise<void> {
  const seconds = knownSeconds ?? (await probeMediaSeconds(url, 'audio'));
  if (seconds && seconds > mostSeconds + 0.05) {
    throw new Error(`「${name}」长 ${Math.ceil(seconds)} 秒，参考音频最长 ${mostSeconds} 秒`);
  }
}

/** Adds a sound or a picture that is stored somewhere. Answers whether it is in the list. */
export async function addMedium(
  item: ReferenceItem & { url: string },
  knownSeconds?: number,
): Promise<boolean> {
  try {
    if (item.kind === 'audio') await checkSound(item.url, item.name, knownSeconds);
    // The address of a page or a service may lapse before the speech is made, or made again.
    const url = await persistLibraryMedia(item.url, item.kind === 'image' ? 'image' : 'audio');
    return addReference({ ...item, url, ...(item.kind === 'audio' && { previewUrl: url }) });
  } catch (error) {
    toast.failure(`「${item.name}」不能用作参考`, error);
    return false;
  }
}

/** Stores the file and adds it. */
export async function addLocalFile(file: File, kind: 'audio' | 'image'): Promise<ReferenceItem | undefined> {
  const { name, size, type } = file;
  if (size > mostBytes) {
    toast.error(`「${name}」超过 10 MB，请压缩后重试`);
    return undefined;
  }
  try {
    const { url } = await persistMediaBytes(await file.arrayBuffer(), kind, type, name);
    const item = { id: `local-${Date.now()}-${name}`, kind, name, url };
    return (await addMedium(item)) ? item : undefined;
  } catch (error) {
    toast.failure(`「${name}」无法读取`, error);
    return undefined;
  }
}
