import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { newRecordId } from '@/common/recordId';
import type { HostResult } from '@/common/results';

/** Large enough that the host isn't asked too often, small enough to be nothing in memory. */
const pieceSize = 4 * 1024 * 1024;

/**
 * A stream's end that hands over what it is given in pieces of a few megabytes. It takes more only when a piece has been
 * written, so that no more than that is ever in memory. The next piece comes in the same bytes.
 */
export function createPieceSink(
  write: (bytes: Uint8Array<ArrayBuffer>, piece: FilePiece) => Promise<void>,
): WritableStream<Uint8Array> {
  const piece = new Uint8Array(pieceSize);
  const transferId = newRecordId();
  let filled = 0;
  let offset = 0;

  async function send(end?: FilePiece['end']) {
    await write(piece.subarray(0, filled), { transferId, offset, ...(end && { end }) });
    offset += filled;
    filled = 0;
  }

  return new WritableStream({
    async write(chunk) {
      let rest = chunk;
      while (rest.length > 0) {
        const part = rest.subarray(0, pieceSize - filled);
        piece.set(part, filled);
        filled += part.length;
        rest = rest.subarray(part.length);
        if (filled === pieceSize) await send();
      }
    },
    close: () => send('complete'),
    abort: () => write(new Uint8Array(), { transferId, offset, end: 'discard' }),
  });
}

/** Hands all of a file to the host, and answers what it said to the last piece. */
export async function sendInPieces<Answer extends HostResult>(
  file: Blob | ReadableStream<Uint8Array>,
  send: (buffer: Uint8Array, piece: FilePiece) => Promise<Answer>,
): Promise<Answer> {
  let answer: Answer | undefined;
  const stream = file instanceof Blob ? file.stream() : file;
  await stream.pipeTo(
    createPieceSink(async (buffer, piece) => {
      answer = await send(buffer, piece);
      if (!answer.success) throw new Error(answer.error);
    }),
  );
  return answer as Answer;
}

/** Gathers a stream in a blob. The browser keeps the pieces, on its disk when they are many. */
export function createBlobSink(type: string): { writable: WritableStream<Uint8Array>; blob(): Blob } {
  const pieces: Blob[] = [];
  return {
    writable: createPieceSink(async bytes => {
      pieces.push(new Blob([bytes]));
    }),
    blob: () => new Blob(pieces, { type }),
  };
}
