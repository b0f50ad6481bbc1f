/*
 * Passes requests to save or show media to the desktop host, and turns a missing host function or
 * a rejected call into a result with a message for the user. Image, video and thumbnail saves meet
 * in one write path, which adds the storage root remembered at that moment. File names are built
 * apart from the writes: the image and video saves use the name they are given.
 */
import { errorMessage } from '@/common/errors';
import type { HostResult } from '@/common/results';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from './media/platformMedia';
import { readRememberedRoot, rememberRoot } from './storageRoot';

/** The host's answer to a write. `path`, `hash`, `size` and `mimeType` are there on success. */
export interface FileWriteResult extends HostResult {
  path?: string;
  hash?: string;
  size?: number;
  mimeType?: string;
}

const failure = (error: string): FileWriteResult => ({ success: false, error });

async function attempt(work: () => Promise<FileWriteResult>, fallback: string): Promise<FileWriteResult> {
  try {
    // Without the await a rejected promise would leave this function before the catch could turn
    // it into an answer.
    return await work();
  } catch (error) {
    return failure(errorMessage(error, fallback));
  }
}

/** `dataUrl` may be a web address, which the host downloads with `headers`. */
interface MediaFile {
  projectId: string;
  filename: string;
  dataUrl: string;
  headers?: Record<string, string>;
}

async function write(
  member: 'saveImage' | 'saveVideo',
  file: MediaFile,
  [unavailable, failed]: [unavailable: string, failed: string],
): Promise<FileWriteResult> {
  const save = platformMedia()[member];
  if (!save) return failure(unavailable);
  // The host function is called inside the arrow, so that even an error thrown before it returns a
  // promise becomes an answer.
  return attempt(() => save({ ...file, rootPath: readRememberedRoot() }), failed);
}

const isDesktop = () => platformHost.kind !== 'web';

function generateFilename(prefix: string, extension: string): string {
  // Cuts off the leading "0." and keeps six characters. Short fractions are padded: 0.5 is "0.i"
  // in base 36 and gives "i00000".
  const random = Math.random().toString(36).slice(2, 8).padEnd(6, '0');
  return `${prefix}_${Date.now()}_${random}.${extension}`;
}

/** A file name that begins with what the file shows. */
function nameFromText(text: string | undefined, fallback: string, extension: string): string {
  // Only a missing or empty text takes the fallback. A text of nothing but punctuation still
  // counts: "!!" becomes "__".
  const words = text?.slice(0, 20).replace(/[^A-Za-z0-9\u4e00-\u9fa5]/g, '_');
  return generateFilename(words || fallback, extension);
}

async function showFile(member: 'openFileLocation' | 'showItemInFolder', path: string): Promise<HostResult> {
  if (!isDesktop()) return { success: true };
  const show = platformMedia()[member];
  if (!show) return failure('桌面接口不可用');
  return attempt(() => show(path), '打开失败');
}

/** Writes generated media as files below the storage root. Nothing here throws: a failure is an answer. */
export const fileStorageService = {
  setRootPath: rememberRoot,
  getRootPath: readRememberedRoot,
  /** All projects share one folder. */
  getProjectPath: (_projectId?: string) => (readRememberedRoot() ? `${readRememberedRoot()}/projects` : ''),
  // Without a root this stays empty, since "/library" would point at the top of the disk.
  getLibraryPath: () => (readRememberedRoot() ? `${readRememberedRoot()}/library` : ''),

  saveImage: (projectId: string, filename: string, dataUrl: string, headers?: Record<string, string>) =>
    write('saveImage', { projectId, filename, dataUrl, headers }, ['当前环境不支持保存图片', '保存失败']),
  saveVideo: (projectId: string, filename: string, dataUrl: string, headers?: Record<string, string>) =>
    write('saveVideo', { projectId, filename, dataUrl, headers }, ['当前环境不支持保存视频', '保存失败']),
  async saveThumbnailFile(id: string, dataUrl: string): Promise<FileWriteResult> {
    if (!isDesktop()) return { success: true, error: 'Web环境不支持保存缩略图文件' };
    // Thumbnails use the image write with a fixed project id. The time in the name keeps a later
    // thumbnail of the same item apart from an earlier one.
    const file = { projectId: 'thumbnails', filename: `thumb_${id}_${Date.now()}.jpg`, dataUrl };
    return write('saveImage', file, ['桌面接口不可用', '保存缩略图失败']);
  },

  openFileLocation: (path: string) => showFile('openFileLocation', path),
  showItemInFolder: (path: string) => showFile('showItemInFolder', path),

  generateFilename,
  generateVideoFilename: (text?: string) => nameFromText(text, 'video', 'mp4'),
  generateImageFilename: (text?: string) => nameFromText(text, 'image', 'png'),

  isFileSystemAvailable: () => platformMedia().saveImage !== undefined,
  getStatus() {
    const root = readRememberedRoot();
    // A root that is remembered on the web doesn't count as configured.
    return { isDesktop: isDesktop(), rootPath: root, isConfigured: isDesktop() && root !== '' };
  },
};
