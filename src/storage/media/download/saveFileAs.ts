import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { downloadBlob } from '@/common/downloadBlob';
import { errorMessage } from '@/common/errors';
import { extensionOf } from '@/common/mediaTypes';
import { platformHost } from '@/platform/platformHost';
import { explainMediaFailure } from '../hostJobs';
import { platformMedia } from '../platformMedia';
import { cleanFileName } from './fileNames';
import { sendInPieces } from './pieceSink';

type FileContent = Blob | Uint8Array<ArrayBuffer> | ReadableStream<Uint8Array<ArrayBuffer>>;

/**
 * Saves a file where the user wants it; a browser puts it into its downloads. The content may be large: it is asked for
 * only when there is a place for it, and a stream is never in memory as a whole. Fails with a text for the user.
 */
export async function saveFileAs(
  fileName: string,
  content: FileContent | (() => Promise<FileContent>),
  { title = '另存为' } = {},
): Promise<'saved' | 'cancelled'> {
  const name = cleanFileName(fileName);
  const make = async () => new Response(typeof content === 'function' ? await content() : content);
  const { selectSaveFile, writeBinaryFile } = platformMedia();
  if (!platformHost.capabilities.localFiles || !selectSaveFile || !writeBinaryFile) {
    await downloadBlob(await (await make()).blob(), name);
    return 'saved';
  }

  const extension = extensionOf(name);
  const filePath = await selectSaveFile({
    title,
    defaultPath: name,
    ...(extension && { filters: [{ name: extension.toUpperCase(), extensions: [extension] }] }),
  });
  if (!filePath) return 'cancelled';
  const { body } = await make();
  const write = (buffer: Uint8Array, piece: FilePiece) => writeBinaryFile({ filePath, buffer, piece });
  await sendInPieces(body ?? new Blob(), write).catch(error => {
    const message = errorMessage(error, '写入失败');
    throw new Error(explainMediaFailure(message) ?? message);
  });
  return 'saved';
}
