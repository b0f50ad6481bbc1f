import type { CanvasImportEntry } from '../../../bridge/canvasImportStore';
import { loadMediaLibrary, openMediaInput } from '../../../media/mediaInput';
import { describeFetchProblems, type FetchOutcome } from './bridgeFiles';

const COMPARED_AT_ONCE = 8 * 1024 * 1024;

async function haveSameBytes(a: Blob, b: Blob): Promise<boolean> {
  if (a.size !== b.size) return false;
  for (let start = 0; start < a.size; start += COMPARED_AT_ONCE) {
    const read = (blob: Blob) => blob.slice(start, start + COMPARED_AT_ONCE).arrayBuffer();
    // The one comparison of buffers that the browser has built in.
    if (indexedDB.cmp(await read(a), await read(b)) !== 0) return false;
  }
  return true;
}

async function* readPacketSizes(film: Blob) {
  const { EncodedPacketSink } = await loadMediaLibrary();
  const input = await openMediaInput(film);
  try {
    for (const track of await input.getTracks()) {
      const packets = new EncodedPacketSink(track).packets(undefined, undefined, { metadataOnly: true });
      for await (const { byteLength } of packets) yield byteLength;
    }
  } finally {
    input.dispose();
  }
}

/** The canvas moves a film's index to the front of its file. No two films have frames of the same sizes. */
async function haveSameFrames(a: Blob, b: Blob): Promise<boolean> {
  const others = readPacketSizes(b);
  try {
    for await (const size of readPacketSizes(a)) if ((await others.next()).value !== size) return false;
    return (await others.next()).done === true;
  } finally {
    await others.return();
  }
}

async function isAmong(file: Blob, others: readonly Blob[]): Promise<boolean> {
  const tests = file.type.startsWith('video/') ? [haveSameBytes, haveSameFrames] : [haveSameBytes];
  for (const areSame of tests)
    for (const other of others) if (await areSame(file, other).catch(() => false)) return true;
  return false;
}

/**
 * Imports the nodes that were selected when the editor opened. Files that the cut holds are told by their content:
 * the asset may have been renamed since, and the node may show a new take under its old name.
 */
export async function processCanvasImportEntries({
  entries,
  heldFiles,
  fetchFiles,
  processFiles,
  notify,
}: {
  entries: readonly CanvasImportEntry[];
  heldFiles: readonly Blob[];
  fetchFiles(ids: string[], nameOf: (id: string) => string | undefined): Promise<FetchOutcome>;
  processFiles(batch: { files: File[] }): Promise<unknown>;
  notify(problem: string): void;
}): Promise<void> {
  const names = new Map(entries.map(({ nodeId, name }) => [nodeId, name]));
  const outcome = await fetchFiles([...names.keys()], id => names.get(id));
  const problem = describeFetchProblems(outcome, '画布');
  if (problem) notify(problem);

  const files: File[] = [];
  for (const file of outcome.files) if (!(await isAmong(file, [...heldFiles, ...files]))) files.push(file);
  if (files.length > 0) await processFiles({ files });
}
