/** Reads a piece of a file; a shorter one at its end. */
export type ReadAt = (at: number, length: number) => Uint8Array | Promise<Uint8Array>;

interface Box {
  type: string;
  start: number;
  /** Where its content begins. */
  content: number;
  end: number;
}

async function* boxesIn(read: ReadAt, start: number, end: number): AsyncGenerator<Box> {
  for (let at = start; at + 8 <= end; ) {
    const head = await read(at, 16);
    if (head.length < 8) return;
    const view = new DataView(head.buffer, head.byteOffset, head.byteLength);
    const isLong = view.getUint32(0) === 1 && head.length === 16;
    const size = (isLong ? Number(view.getBigUint64(8)) : view.getUint32(0)) || end - at;
    if (size < 8) return;
    const type = String.fromCharCode(...head.subarray(4, 8));
    yield { type, start: at, content: at + (isLong ? 16 : 8), end: Math.min(at + size, end) };
    at += size;
  }
}

/** What is filled with zeros. */
interface Place {
  content: number;
  end: number;
  /** Where the name of its box stands. */
  name?: number;
}

/** The fields at the beginning of an MP3 file: behind their head, zeros are free space. */
function mp3Fields(head: Uint8Array): Place[] {
  if (String.fromCharCode(...head.subarray(0, 3)) !== 'ID3' || head.length < 10) return [];
  const size = head.subarray(6, 10).reduce((sum, part) => sum * 128 + (part & 127), 0);
  return [{ content: 10, end: 10 + size }];
}

const firstBoxes = ['ftyp', 'moov', 'mdat', 'wide', 'free', 'skip'];
/** Where and when a film was taken, and with what. */
const privateBoxes = ['udta', 'meta'];

/** The places in an MP4, MOV or MP3 file that tell of its user. None in other files, and in pictures of that family. */
export async function findFilmMetadata(read: ReadAt, size: number): Promise<Place[]> {
  const head = await read(0, 12);
  const first = String.fromCharCode(...head.subarray(4));
  if (!firstBoxes.includes(first.slice(0, 4))) return mp3Fields(head);
  if (/^ftyp(hei|hev|mif1|msf1|avi)/.test(first)) return [];
  const found: Place[] = [];
  async function search(start: number, end: number) {
    for await (const box of boxesIn(read, start, end)) {
      if (privateBoxes.includes(box.type)) found.push({ ...box, name: box.start + 4 });
      else if (box.type === 'moov' || box.type === 'trak') await search(box.content, box.end);
    }
  }
  await search(0, size);
  return found;
}

const free = [...'free'].map(letter => letter.charCodeAt(0));

/** Makes free space of those places, in a piece of the file that begins at `at`. Everything else stays where it is. */
export function blank(piece: Uint8Array, at: number, places: readonly Place[]): void {
  for (const { name = Number.NaN, content, end } of places) {
    for (const [offset, letter] of free.entries()) {
      const place = name + offset - at;
      if (place >= 0 && place < piece.length) piece[place] = letter;
    }
    // The host's kind of bytes refuses places outside of it.
    const within = (place: number) => Math.min(Math.max(0, place - at), piece.length);
    piece.fill(0, within(content), within(end));
  }
}
