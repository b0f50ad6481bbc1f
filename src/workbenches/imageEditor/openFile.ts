import { sendWindowEvent } from '@/common/windowEvents';

/** Opens a picture of the user's own, which belongs to no node. */
export function handleUploadForEdit(file: File): void {
  if (!file.type.startsWith('image/')) return;
  sendWindowEvent('orvex_open_image_editor', { imageUrl: URL.createObjectURL(file), sourceName: file.name });
}
