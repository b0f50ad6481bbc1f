import { canvasSafeImageSource, type DecodedImage } from '@/storage/media/images';
import { encodeCanvas } from '@/storage/media/pixels/encodeCanvas';
import { drawPixels, openPixelCanvas } from '@/storage/media/pixels/pixelCanvas';
import { measureQuality, qualitySide } from './measureQuality';
import type { SheetPlan } from './planSheets';

async function withFrame<Result>(
  address: string,
  use: (frame: DecodedImage) => Result | Promise<Result>,
): Promise<Result> {
  const frame = await canvasSafeImageSource(address).catch(cause => {
    throw new Error('帧图片解码失败', { cause });
  });
  try {
    return await use(frame);
  } finally {
    frame.release();
  }
}

/** Draws a sheet as a JPEG data URL. To save memory, only one frame is decoded at a time. */
export async function renderSheet(
  sheet: SheetPlan,
  { jpegQuality }: { jpegQuality: number },
): Promise<string> {
  const { cellWidth, imageHeight, labelOffset = { x: 7, y: 5 } } = sheet;
  const context = openPixelCanvas(sheet);
  context.fillStyle = sheet.background;
  context.fillRect(0, 0, sheet.width, sheet.height);
  context.font = '12px monospace';
  context.textBaseline = 'top';
  for (const { x, y, frame, label } of sheet.cells) {
    context.fillStyle = '#000';
    context.fillRect(x, y, cellWidth, imageHeight);
    await withFrame(frame.dataUrl, ({ source, width, height }) => {
      const scale = Math.min(1, cellWidth / width, imageHeight / height);
      const [drawnWidth, drawnHeight] = [width, height].map(side =>
        Math.max(1, Math.floor(side * scale)),
      ) as [number, number];
      const left = x + Math.floor((cellWidth - drawnWidth) / 2);
      const top = y + Math.floor((imageHeight - drawnHeight) / 2);
      context.drawImage(source, left, top, drawnWidth, drawnHeight);
    });
    context.fillStyle = '#fff';
    context.fillText(label, x + labelOffset.x, y + imageHeight + labelOffset.y);
  }
  return encodeCanvas(context.canvas, 'image/jpeg', jpegQuality);
}

const widestReference = 1920;

/** Draws a single frame as a key frame. */
export const referenceImage = (address: string) =>
  withFrame(address, async ({ source, width: sourceWidth, height: sourceHeight }) => {
    const isWide = sourceWidth > widestReference;
    const width = isWide ? widestReference : sourceWidth;
    const height = isWide
      ? Math.max(2, Math.round((widestReference * sourceHeight) / sourceWidth))
      : sourceHeight;
    const context = openPixelCanvas({ width, height });
    context.drawImage(source, 0, 0, width, height);
    return { dataUrl: await encodeCanvas(context.canvas, 'image/jpeg', 0.95), width, height };
  });

/** Measures how sharp and well lit a frame is; higher is better. 0 for an unreadable frame. */
export async function scoreFrameQuality(address: string): Promise<number> {
  const size = { width: qualitySide, height: qualitySide };
  return withFrame(address, ({ source }) => measureQuality(drawPixels(source, size).data)).catch(() => 0);
}
