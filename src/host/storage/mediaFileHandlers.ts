/*
 * Connects the channels for dialogs, for writing and importing media, for hashing and for showing
 * files in their folder to the code that does the work. Handlers that open a dialog, report
 * progress or take pieces also need the page that called, and so use `handleFrom`. Most are
 * wrapped in `resultOf`, which turns what they return or throw into the answer for the page.
 */
import { stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { createLog } from '@/common/log';
import { extensionOf } from '@/common/mediaTypes';
import { bytesFromPayload, requireBytes } from '../bytesFromPayload';
import type { Caller, ChannelRegistry } from '../channels';
import { pathExists } from '../pathExists';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { hashFile } from './fileHash';
import { sanitizeDownloadName } from './fileNames';
import { writeFilePiece } from './filePieces';
import { importFile, type ReportProgress } from './importFile';
import { isForeignShare } from './mediaReferences';
import { pictureName } from './pictureNames';
import { copyContent, replaceFile, writeWholeFile } from './replaceFile';
import { createMediaSaver } from './saveMedia';
import { usableRoot } from './usableRoot';

const log = createLog('storage');

/** Between two reports that aren't a phase's last, so that a large file doesn't flood the page. */
const reportPause = 100;

/** Reports to the page that asked, under the token that it gave. Without a token nobody listens. */
function createImportProgressReporter(caller: Caller, token: string | undefined): ReportProgress {
  // Zero lies far in the past, so the first report goes out at once.
  let last = 0;
  return (phase, done, total, final = false) => {
    const now = Date.now();
    // Reports at 0, 60 and 120 ms send the first and the third. A final one goes out whatever the
    // time, so that a phase doesn't seem to stop short of its end.
    if (!token || (!final && now - last < reportPause)) return;
    last = now;
    caller.push('onFileImportProgress', { token, phase, done, total, final });
  };
}

/** Dialogs, and media on their way to the disk. */
export function registerMediaFileHandlers(
  channels: ChannelRegistry,
  {
    paths,
    storage,
    desktop,
    getFfmpegPath,
  }: Pick<HostServices, 'paths' | 'storage' | 'desktop' | 'getFfmpegPath'>,
): void {
  // A dialog that was closed without a choice answers null, here and when saving.
  channels.handleFrom(
    'selectFolder',
    async caller => (await desktop.chooseFolder(caller, { title: '选择存储根目录' })) ?? null,
  );
  channels.handleFrom('selectSaveFile', async (caller, { title = '保存文件', defaultPath, filters } = {}) => {
    // A bare name would be offered in the folder that the studio was started from.
    const suggestedPath = defaultPath && resolve(paths.downloads, defaultPath);
    return (await desktop.chooseSaveFile(caller, { title, suggestedPath, filters })) ?? null;
  });

  channels.handleFrom(
    'writeBinaryFile',
    resultOf(async (caller, { filePath, buffer, piece }) => {
      // A piece may come without bytes, such as one that only discards or completes the transfer.
      // A whole file must bring some.
      if (piece) return writeFilePiece(caller, filePath, bytesFromPayload(buffer) ?? new Uint8Array(), piece);
      return writeWholeFile(filePath, requireBytes(buffer));
    }),
  );

  // One saver serves all the channels for pictures, videos and sounds below.
  const saver = createMediaSaver({ storage, getFfmpegPath });
  channels.handle('saveImage', resultOf(saver.saveImage));
  channels.handle('saveVideo', resultOf(saver.saveVideo));
  channels.handle('saveAudio', resultOf(saver.saveAudio));
  channels.handle(
    'saveAudioFromPath',
    resultOf(saver.saveAudioFromPath, { report: error => log.error('❌ 复制音频文件失败:', error) }),
  );
  channels.handle(
    'saveAudioWithMetadata',
    resultOf(saver.saveAudioWithMetadata, {
      report: error => log.error('❌ 保存音频（带元数据）失败:', error),
    }),
  );

  channels.handleFrom(
    'hashFile',
    resultOf(async (caller, address, progressToken) => {
      const report = createImportProgressReporter(caller, progressToken);
      const path = (await storage.resolveLocalMediaPath(address)) ?? address;
      // The size is the total against which the hashed bytes are reported, so it has to be known
      // before hashing starts.
      const { size } = await stat(path);
      const { hash } = await hashFile(path, done => report('hash', done, size));
      // Repeats the full size as the final report, since the last one from `hashFile` may have
      // fallen into the pause.
      report('hash', size, size, true);
      return { hash };
    }),
  );

  channels.handleFrom(
    'copyFileToProject',
    resultOf(async (caller, { sourcePath, filename, rootPath, progressToken }) => {
      const report = createImportProgressReporter(caller, progressToken);
      const root = await usableRoot(rootPath, storage);
      // The reporter hears both phases of the import, 'copy' and, for videos, 'remux'.
      return { path: await importFile({ sourcePath, filename, root }, report, getFfmpegPath) };
    }),
  );

  channels.handleFrom(
    'downloadAsset',
    resultOf(
      async (caller, { url, fileName }) => {
        // The source is looked up before the dialog opens, so nobody picks a place for a file that
        // can't be found.
        const source = await storage.resolveLocalMediaPath(url);
        if (!source) throw new Error(`Asset file not found: ${url}`);
        // The name that the page wishes for comes first, then that of the source. It is settled
        // before the extension is taken, because the dialog's filter depends on it.
        const name = await pictureName(sanitizeDownloadName(fileName || basename(source)), source);
        const extension = extensionOf(name);
        const target = await desktop.chooseSaveFile(caller, {
          title: '保存文件',
          suggestedPath: join(paths.downloads, name),
          // Without a type, a name that is typed anew would stay without an extension.
          filters: extension ? [{ name: extension.toUpperCase(), extensions: [extension] }] : [],
        });
        // Closing the dialog is an answer and not an error, so nothing is logged for it.
        if (!target) return { cancelled: true };
        // The copy goes to a part, and the file that the user chose to overwrite is replaced by
        // it.
        await replaceFile(target, part => copyContent(source, part));
        return {};
      },
      { report: error => log.error('保存素材失败:', error) },
    ),
  );

  // Takes an address as well as a plain path. What the storage doesn't find is tried as it was
  // given.
  const reveal = resultOf(async (given: string) => {
    const path = (await storage.findLocalFile(given)) ?? given;
    // The order matters: for a path on a foreign share the second test, which would touch that
    // share, isn't run. Both cases give the page the same message.
    if (isForeignShare(path, storage.places()) || !(await pathExists(path)))
      throw new Error('File does not exist');
    return desktop.revealInFolder(path);
  });
  // Two channel names lead to the same function, so a change to it shows in both.
  channels.handle('openFileLocation', reveal);
  channels.handle('showItemInFolder', reveal);
}
