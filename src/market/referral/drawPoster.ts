/*
 * Draws an invitation link as a QR code on a canvas. Without a template the result is a plain
 * white square; with one, the background comes from the site and sets the canvas size, and the
 * template's percentages place the code. Later drawing covers earlier, so the background goes
 * first, then the white backing, then the code.
 */
import { accountSiteBaseUrl } from '@/account/site';
import { RefusedMediaError, readAddressBlob } from '@/storage/media/assetBytes';
import type { QrPosterTemplate } from './referralClient';

const codeSize = 512;

/** Where the QR code and its white margin stand on a background of this size. */
export function codePlace(
  { size_pct, x_pct, y_pct }: Pick<QrPosterTemplate, 'size_pct' | 'x_pct' | 'y_pct'>,
  width: number,
  height: number,
) {
  // Size and x are shares of the width, y of the height. On 1000 by 1500, a size of 30, x of 35
  // and y of 50 give side 300, x 350, y 750 and a pad of 18.
  const side = Math.round((width * size_pct) / 100);
  return {
    side,
    x: Math.round((width * x_pct) / 100),
    y: Math.round((height * y_pct) / 100),
    pad: Math.max(8, Math.round(0.06 * side)),
  };
}

function newDrawing(width: number, height: number) {
  const canvas = document.createElement('canvas');
  // Sizing a canvas resets its context, so this has to come before the smoothing and the fill
  // colour are set.
  Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('canvas 上下文不可用');
  context.imageSmoothingQuality = 'high';
  context.fillStyle = '#ffffff';
  return { canvas, context };
}

async function readBackground(index: number): Promise<ImageBitmap> {
  const address = `${accountSiteBaseUrl()}/api/invite_rebate/qr_background?index=${index}`;
  // Only a refusal gets a message with its HTTP status; other errors pass on unchanged.
  const picture = await readAddressBlob(address, 'image/png').catch(error => {
    throw error instanceof RefusedMediaError ? new Error(`底图加载失败 HTTP ${error.status}`) : error;
  });
  return createImageBitmap(picture);
}

/** A link's QR code on one of the site's backgrounds, or alone. */
export async function drawPoster(
  link: string,
  template?: QrPosterTemplate & { index: number },
): Promise<HTMLCanvasElement> {
  // The QR library is loaded when a poster is first drawn, not along with this module.
  const { toCanvas } = await import('qrcode');
  const code = document.createElement('canvas');
  await toCanvas(code, link, { margin: 1, width: codeSize });
  if (!template) {
    const { canvas, context } = newDrawing(codeSize, codeSize);
    context.fillRect(0, 0, codeSize, codeSize);
    context.drawImage(code, 0, 0, codeSize, codeSize);
    return canvas;
  }
  const background = await readBackground(template.index);
  const { canvas, context } = newDrawing(background.width, background.height);
  context.drawImage(background, 0, 0);
  // Closing frees the bitmap and sets its size to 0, so it must follow the drawing, and the size
  // is read from the canvas from here on.
  background.close();
  const { side, x, y, pad } = codePlace(template, canvas.width, canvas.height);
  // Uses the white fill set by newDrawing. With side 300 and pad 18 the backing is 336 wide.
  if (template.white_backing) context.fillRect(x - pad, y - pad, side + 2 * pad, side + 2 * pad);
  context.drawImage(code, x, y, side, side);
  return canvas;
}
