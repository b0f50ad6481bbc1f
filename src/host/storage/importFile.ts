/*
 * Copies a file into the folder of the storage root that suits its extension and answers the new
 * path. The bytes go to a part first, whose growing size is what the caller hears as progress.
 * Videos are remuxed afterwards, in place, as a second phase.
 */
import { mkdir, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { FileImportProgress } from '@/common/bridge/mediaFileApi';
import { importedFileName, type MediaFolder } from '@/common/mediaFolders';
import { remuxFaststart } from './faststart';
import { isFile } from './paths';
import { copyContent, replaceFile } from './replaceFile';

export type ReportProgress = (
  phase: FileImportProgress['phase'],
  done: number,
  total: number,
  final?: boolean,
) => void;

/**
 * With the dot and in lower case, as `extname` and `toLowerCase` deliver them below.
 */
const imageExtensions = ['.png', '.jpg', '.jpeg', '.gif', '.webp', '.bmp', '.svg'];
const videoExtensions = ['.mp4', '.webm', '.ogg', '.mov', '.avi', '.mkv'];

/**
 * Whatever is in neither list goes to 'assets', sounds and files without an extension included:
 * 'Clip.MOV' ends in 'videos', 'song.mp3' in 'assets'.
 */
function folderFor(extension: string): MediaFolder {
  if (imageExtensions.includes(extension)) return 'images';
  return videoExtensions.includes(extension) ? 'videos' : 'assets';
}

/** Copies a file of the user's into the storage root, under a new name with the extension of `filename`. */
export async function importFile(
  { sourcePath, filename, root }: { sourcePath: string; filename: string; root: string },
  report: ReportProgress,
  getFfmpegPath: () => string,
): Promise<string> {
  if (!(await isFile(sourcePath))) throw new Error(`源文件不存在: ${sourcePath}`);
  const extension = extname(filename).toLowerCase();
  const folder = join(root, folderFor(extension));
  await mkdir(folder, { recursive: true });
  const target = join(folder, importedFileName(extension));
  const { size } = await stat(sourcePath);

  await replaceFile(target, async part => {
    // The size of the part stands in for progress. A look that fails, as before the part exists,
    // is skipped.
    const timer = setInterval(() => {
      stat(part).then(
        copied => report('copy', copied.size, size),
        () => {},
      );
    }, 200);
    // Also stops the timer when the copy fails; it would go on reporting otherwise.
    await copyContent(sourcePath, part).finally(() => clearInterval(timer));
  });
  report('copy', size, size, true);

  if (videoExtensions.includes(extension)) {
    // Marked as final so that a reporter that drops reports in quick succession lets it through,
    // right after the end of the copy.
    report('remux', 0, size, true);
    await remuxFaststart(target, getFfmpegPath);
  }
  return target;
}
