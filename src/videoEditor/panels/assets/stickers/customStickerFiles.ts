/*
 * Turns picked files into stored custom stickers. Each file is checked against the accepted types
 * and the limits, converted to a bitmap data URL, measured and then added to the custom stickers
 * store. A refusal is a returned message that lets the remaining files go on, while a read or
 * storage error rejects and stops the import.
 */
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { toBitmapFile } from '@/common/vectorPictures/toBitmap';
import { generateUUID } from '../../../model/ids';
import { useCustomStickersStore } from '../../../stickers/customStickersStore';
import { buildCustomStickerId } from '../../../stickers/stickerId';
import { measurePicture } from '../../../stickers/stickerImages';
import { toast } from '../../../ui/toast';

const MEGABYTE = 1024 * 1024;

export const CUSTOM_STICKER_MAX_COUNT = 100;
/**
 * Compared with the size of the picked file, not with that of the longer data URL that is stored.
 */
export const CUSTOM_STICKER_MAX_BYTES = 2 * MEGABYTE;
export const CUSTOM_STICKER_MAX_TOTAL_BYTES = 20 * MEGABYTE;
export const CUSTOM_STICKER_TYPES = ['image/png', 'image/svg+xml', 'image/webp', 'image/jpeg'];

/**
 * One decimal place, in units of 1024 × 1024 bytes: 1572864 bytes give "1.5MB".
 */
const formatMegabytes = (bytes: number) => `${(bytes / MEGABYTE).toFixed(1)}MB`;

/** Why the file can't become a sticker; nothing when it can. */
export function validateCustomStickerFile({
  file: { name, type, size },
  currentCount,
  currentTotalBytes,
}: {
  file: Pick<File, 'name' | 'type' | 'size'>;
  currentCount: number;
  currentTotalBytes: number;
}): string | undefined {
  if (type === 'image/gif') return `「${name}」是 GIF。贴纸只会用到第一帧、不会动，所以不受理动图。`;
  // The type is the one the browser reports for the file; the content is only tested later, when
  // the picture is measured.
  if (!CUSTOM_STICKER_TYPES.includes(type))
    return `「${name}」的格式不受理，只支持 PNG / SVG / WebP / JPEG。`;
  if (currentCount >= CUSTOM_STICKER_MAX_COUNT)
    return `自定义贴纸最多 ${CUSTOM_STICKER_MAX_COUNT} 张，现在已经有 ${currentCount} 张，请先删掉一些再导入。`;
  if (size > CUSTOM_STICKER_MAX_BYTES)
    return `「${name}」有 ${formatMegabytes(size)}，超过单张 ${formatMegabytes(CUSTOM_STICKER_MAX_BYTES)} 的上限。`;
  // Reaching the limit exactly is allowed: 19 MB in use plus a file of 1 MB passes, and one byte
  // more is refused. The count differs, as it is checked before adding: with 99 stickers one more
  // fits, with 100 none does.
  if (currentTotalBytes + size > CUSTOM_STICKER_MAX_TOTAL_BYTES)
    return `自定义贴纸的总容量上限是 ${formatMegabytes(CUSTOM_STICKER_MAX_TOTAL_BYTES)}，已用 ${formatMegabytes(currentTotalBytes)}，再放下「${name}」这 ${formatMegabytes(size)} 就超了，请先删掉一些再导入。`;
  return undefined;
}

/** Answers why the file was refused. */
async function importCustomSticker(file: File): Promise<string | undefined> {
  // Read anew for each file, so the count and total include the stickers added just before in the
  // same import.
  const { stickers, add } = useCustomStickersStore.getState();
  // A sticker stored without `bytes` counts as 0.
  const currentTotalBytes = stickers.reduce((sum, { bytes = 0 }) => sum + bytes, 0);
  const refusal = validateCustomStickerFile({ file, currentCount: stickers.length, currentTotalBytes });
  if (refusal) return refusal;

  // Conversion and reading share one message; the original error stays available as its cause.
  const dataUrl = await toBitmapFile(file)
    .then(blobToDataUrl)
    .catch(cause => Promise.reject(new Error('读取文件失败', { cause })));
  const size = await measurePicture(dataUrl);
  // On the timeline it would fail every frame that it is in, and with that the export.
  if (!size) return `「${file.name}」无法作为图片打开，文件可能已损坏。`;
  await add({
    sticker: {
      id: buildCustomStickerId({ uid: generateUUID() }),
      name: file.name.replace(/\.[^.]+$/, ''),
      dataUrl,
      ...size,
      bytes: file.size,
      createdAt: new Date().toISOString(),
    },
  });
  return undefined;
}

/** A refused file is named, and the next one follows. Fails when a file can't be read or stored. */
export async function importCustomStickers(files: readonly File[]): Promise<void> {
  // The limits are checked against the stickers in the store, so the saved ones have to be loaded
  // first.
  await useCustomStickersStore.getState().load();
  // One after the other on purpose: in parallel, several files would see the same total and could
  // pass the limit together.
  for (const file of files) {
    const refusal = await importCustomSticker(file);
    if (refusal) toast.error(refusal);
  }
}
