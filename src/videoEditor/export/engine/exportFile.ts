import type { StreamTargetChunk } from 'mediabunny';
import { editorLog } from '../../log';
import { generateUUID } from '../../model/ids';

// An export is written to a private file, since a long film wouldn't fit into memory. The page that made a file holds
// a lock of its name, so that the editor in another tab leaves it alone.

export const EXPORTS_DIRECTORY = 'video-editor-exports';

export interface ExportFile {
  writable: WritableStream<StreamTargetChunk>;
  /** Answers the written file, which stays readable until it is discarded. */
  finish(type: string): Promise<Blob>;
  discard(): Promise<void>;
}

let lastFinished: ExportFile | null = null;

async function openDirectory(): Promise<FileSystemDirectoryHandle> {
  return (await navigator.storage.getDirectory()).getDirectoryHandle(EXPORTS_DIRECTORY, { create: true });
}

const lockName = (fileName: string) => `${EXPORTS_DIRECTORY}/${fileName}`;

/** Answers how to let go. */
function holdLock(fileName: string): Promise<() => void> {
  return new Promise((granted, refused) => {
    navigator.locks.request(lockName(fileName), () => new Promise<void>(granted)).catch(refused);
  });
}

/** Makes a file that the caller has to discard. */
export async function createScratchFile(): Promise<ExportFile> {
  const name = generateUUID();
  const unlock = await holdLock(name);
  const directory = await openDirectory();
  const handle = await directory.getFileHandle(name, { create: true });
  const stream = await handle.createWritable();
  return {
    // Closing isn't passed on: the muxer closes after a cancel too, which would commit all that was written.
    writable: new WritableStream({ write: chunk => stream.write(chunk) }),
    async finish(type) {
      await stream.close();
      const written = await handle.getFile();
      return written.slice(0, written.size, type);
    },
    async discard() {
      await stream.abort().catch(() => {});
      await directory.removeEntry(name).catch(error => editorLog.warn('[export] File not removed:', error));
      unlock();
    },
  };
}

/** Makes the file of an export. Once finished, it stays until the page's next export. */
export async function createExportFile(): Promise<ExportFile> {
  await lastFinished?.discard();
  lastFinished = null;
  const file = await createScratchFile();
  return {
    ...file,
    async finish(type) {
      const written = await file.finish(type);
      lastFinished = file;
      return written;
    },
  };
}

/** Removes the files of pages that have gone. */
export async function sweepExportFiles(): Promise<void> {
  try {
    const directory = await openDirectory();
    for await (const entry of directory.keys()) {
      // While a file is written, the browser keeps its bytes under its name and a suffix.
      const [name = entry] = entry.split('.');
      await navigator.locks.request(lockName(name), { ifAvailable: true }, async lock => {
        if (lock) await directory.removeEntry(entry);
      });
    }
  } catch (error) {
    editorLog.warn('[export] Old files not removed:', error);
  }
}
