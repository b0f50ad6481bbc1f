import type { Point } from '@/canvas/model/records';
import { toAssetUrl } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { markOperation } from '@/common/recentOperations';
import { platformHost } from '@/platform/platformHost';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { mediaExtensionForType, mediaExtensionOf } from '@/storage/assets/persistMedia';
import { bytesToBlob, readAddressBlob } from '@/storage/media/assetBytes';
import { foreignWords } from '../commands/clipboard/nodeClipboard';
import { importFiles } from './importFiles';
import { pastePoint } from './importPlaces';
import { importText } from './importText';

const log = createLog('canvas');

async function readFileAt(path: string): Promise<File> {
  const content = await readAddressBlob(toAssetUrl(path), 'image/png');
  return new File([content], path.split(/[\\/]/).at(-1) ?? path, { type: content.type });
}

export async function readClipboardImageFile(): Promise<File | null> {
  const {
    success,
    path,
    buffer,
    mimeType: type = 'image/png',
  } = await platformHost.shell.readClipboardImage();
  const content = success && (path ? await readFileAt(path) : buffer?.length && bytesToBlob(buffer, type));
  return content
    ? new File([content], `pasted-image-${Date.now()}.${mediaExtensionForType(type) ?? 'png'}`, { type })
    : null;
}

/** Files that were copied come first, and alone: the picture beside them is only their icon. */
async function readClipboardMedia(): Promise<File[]> {
  const { paths = [] } = await platformHost.shell.readClipboardFiles();
  const reads =
    paths.length > 0
      ? paths.filter(mediaExtensionOf).map(path => readFileAt(path).catch(() => null))
      : [readClipboardImageFile()];
  return (await Promise.all(reads)).filter(file => file !== null);
}

/** Imports the files or the picture on the system's clipboard, as the host reads them. False when there are none. */
export async function pasteClipboardImage(point: Point = pastePoint()): Promise<boolean> {
  if (!platformHost.capabilities.clipboardFiles) return false;
  markOperation('paste-import');
  const projectId = currentProject()?.id;
  try {
    const files = await readClipboardMedia();
    if (files.length > 0 && !leftOriginProject(projectId))
      await importFiles(files, { point, channel: 'paste' });
    return files.length > 0;
  } catch (error) {
    log.error('Failed to paste clipboard image:', error);
    return false;
  }
}

/**
 * Reads the picture or text that another program, a page or a copy button has put on the clipboard. Both are missing
 * where the browser refuses.
 */
async function readClipboardItem(): Promise<{ picture?: File; text: string; isFormatted: boolean }> {
  const items = await navigator.clipboard.read().catch(() => []);
  const item = items[0];
  const read = async (type: string) => (item?.types.includes(type) ? item.getType(type) : undefined);
  const picture = await read('image/png');
  return {
    picture: picture && new File([picture], `pasted-image-${Date.now()}.png`, { type: picture.type }),
    text: foreignWords((await (await read('text/plain'))?.text()) ?? ''),
    isFormatted: item?.types.includes('text/html') ?? false,
  };
}

/** Imports what was copied outside of the canvas, without a paste event. False when there is nothing. */
export async function pasteClipboard(point: Point = pastePoint()): Promise<boolean> {
  const projectId = currentProject()?.id;
  const { picture, text, isFormatted } = await readClipboardItem();
  // Office programs put a picture of what was copied beside its text.
  const isText = text !== '' && isFormatted;
  if (!isText && (await pasteClipboardImage(point))) return true;
  if (leftOriginProject(projectId) || (!picture && !text)) return false;
  markOperation('paste-import');
  if (picture && !isText) await importFiles([picture], { point, channel: 'paste' });
  else importText(text, point, 'paste');
  return true;
}
