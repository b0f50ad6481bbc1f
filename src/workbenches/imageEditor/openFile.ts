import { toBitmapFile } from '@/common/vectorPictures/toBitmap';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';

/** Opens a file of the user's, which belongs to no node. */
export async function handleUploadForEdit(file: File): Promise<void> {
  if (!file.type.startsWith('image/')) return;
  try {
    const imageUrl = URL.createObjectURL(await toBitmapFile(file));
    sendWindowEvent('orvex_open_image_editor', { imageUrl, sourceName: file.name });
  } catch (error) {
    toast.failure(`「${file.name}」无法打开`, error);
  }
}
