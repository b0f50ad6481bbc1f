import { extensionForMimeType } from '@/common/mediaTypes';
import { toast } from '@/kit/dialogs/toast';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { saveFileAs } from '@/storage/media/download/saveFileAs';

/** Saves a speech where the user wants it, and says why not. */
export async function downloadSpeech(audioUrl: string, name: string): Promise<void> {
  try {
    const blob = await readAddressBlob(audioUrl, 'audio/mpeg');
    await saveFileAs(`${name}.${extensionForMimeType(blob.type) ?? 'mp3'}`, blob);
  } catch (error) {
    toast.failure('下载失败', error);
  }
}
