import { loadImageElement } from '@/common/loadImageElement';
import { createLog } from '@/common/log';
import { isWebAddress } from '@/common/webAddress';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { resolveAssetUrl, toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { drawImagePlan } from '@/storage/media/output/imagePlan';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import { noteExternalCopy } from './nodeClipboard';

const log = createLog('copyImageToClipboard');

const png = 'image/png';

const signatures = {
  [png]: [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a],
  'image/jpeg': [0xff, 0xd8, 0xff],
};

/** Set while the last picture that was copied went to the clipboard as a JPEG's own bytes. */
export const ownJpegClipboardMark = { isSet: false };

const typeByContent = (bytes: Uint8Array) =>
  Object.entries(signatures).find(([, start]) => start.every((byte, index) => bytes[index] === byte))?.[0];

/** Reads a picture's bytes. Some servers give a picture to an image element only. */
async function readPicture(url: string): Promise<Blob> {
  try {
    return await readAddressBlob(url, png);
  } catch (error) {
    const source = isWebAddress(url) && (await loadImageElement(url, 'anonymous').catch(() => undefined));
    if (!source) throw error;
    const size = {
      width: source.naturalWidth || source.width,
      height: source.naturalHeight || source.height,
    };
    return drawImagePlan({ ...size, type: png }, [{ source, ...size }]);
  }
}

async function toPng(picture: Blob, mime: string | undefined): Promise<Blob> {
  const encoded = await renderImagePlan(picture, {
    plan: ({ width, height }) => (mime === png ? undefined : { width, height, type: png }),
  });
  return new Blob([encoded], { type: png });
}

const writeToBrowser = (picture: Blob | Promise<Blob>) =>
  navigator.clipboard.write([new ClipboardItem({ [png]: picture })]);

async function writeOnDesktop(picture: Blob) {
  const shell: Partial<typeof platformHost.shell> = platformHost.shell;
  const bytes = new Uint8Array(await picture.arrayBuffer());
  const mime = typeByContent(bytes);
  const isWrittenAsItIs = Boolean(mime && (await shell.writeClipboardImageBytes?.({ mime, bytes }))?.success);
  ownJpegClipboardMark.isSet = isWrittenAsItIs && mime !== png;
  if (isWrittenAsItIs) return;

  const encoded = await toPng(picture, mime);
  if (!(await shell.writeClipboardPng?.(await encoded.arrayBuffer()))?.success) await writeToBrowser(encoded);
}

async function readAsPng(reading: Promise<Blob>): Promise<Blob> {
  const picture = await reading;
  return toPng(picture, typeByContent(new Uint8Array(await picture.slice(0, 8).arrayBuffer())));
}

export async function copyImageToClipboard(address: string): Promise<void> {
  try {
    const url = toDisplayMediaUrl(address);
    const reading = resolveAssetUrl(url).then(resolved => readPicture(resolved ?? url));
    // Safari lets a page write only in the very moment of the click: the picture follows.
    if (platformHost.kind === 'desktop') await writeOnDesktop(await reading);
    else await writeToBrowser(readAsPng(reading));
    noteExternalCopy();
    toast.success('图片已复制到剪贴板');
  } catch (error) {
    log.error('复制图片失败:', address.slice(0, 120), error);
    toast.error('复制失败：图片读取或转码失败');
  }
}
