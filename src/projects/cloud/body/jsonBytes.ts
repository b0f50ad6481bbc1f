import { yieldToPage } from '@/common/yieldToPage';
import type { StudioProject } from '../../records';

const sliceLength = 200;
const encoder = new TextEncoder();

type Replacer = (key: string, value: unknown) => unknown;

/** A JSON list without its brackets, as UTF-8. Encoding megabytes of text at once, as a Blob does, lasts many frames. */
export async function encodeItems(items: readonly unknown[], replacer?: Replacer): Promise<Uint8Array[]> {
  const pieces: Uint8Array[] = [];
  for (let at = 0; at < items.length; at += sliceLength) {
    const text = JSON.stringify(items.slice(at, at + sliceLength), replacer).slice(1, -1);
    pieces.push(encoder.encode(at > 0 ? `,${text}` : text));
    await yieldToPage();
  }
  return pieces;
}

export async function joinBytes(pieces: readonly Uint8Array[]): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const piece of pieces) {
    bytes.set(piece, at);
    at += piece.length;
    await yieldToPage();
  }
  return bytes;
}

/** The project's JSON text as UTF-8, made without holding up the page. */
export async function toJsonBytes({ nodes, connections, ...rest }: StudioProject): Promise<Uint8Array> {
  return joinBytes([
    encoder.encode(`${JSON.stringify(rest).slice(0, -1)},"nodes":[`),
    ...(await encodeItems(nodes)),
    encoder.encode('],"connections":['),
    ...(await encodeItems(connections)),
    encoder.encode(']}'),
  ]);
}
