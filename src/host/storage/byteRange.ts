export type ByteRange =
  | { kind: 'full' }
  | { kind: 'partial'; start: number; end: number; contentRange: string; contentLength: number }
  | { kind: 'unsatisfiable'; contentRange: string };

/** The piece of a file that a `Range` header asks for. `end` is inclusive. Several ranges at once get the whole file. */
export function parseByteRange(header: string | undefined, size: number): ByteRange {
  const match = size > 0 && /^bytes=(\d*)-(\d*)$/i.exec(header?.trim() ?? '');
  if (!match) return { kind: 'full' };
  const [, first, last] = match;
  if (!first && !last) return { kind: 'full' };

  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  if (start >= size) return { kind: 'unsatisfiable', contentRange: `bytes */${size}` };
  if (first && last && start > Number(last)) return { kind: 'full' };
  return {
    kind: 'partial',
    start,
    end,
    contentRange: `bytes ${start}-${end}/${size}`,
    contentLength: end - start + 1,
  };
}
