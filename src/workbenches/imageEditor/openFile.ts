import { checkPicture } from '@/canvas/view/import/inspectFile';
import { toBitmapFile } from '@/common/vectorPictures/toBitmap';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';

/** Opens a file of the user's, which belongs to no node. */
export async function handleUploadForEdit(file: File): Promise<void> {
  try {
    const picture = await toBitmapFile(file);
    await checkPicture(picture);
    const imageUrl = URL.createObjectURL(picture);
    sendWindowEvent('orvex_open_image_editor', { imageUrl, sourceName: file.name });
  } catch (error) {
    toast.failure('图片无法打开', error);
  }
}
