import { sha256OfText } from '@/common/contentHash';
import type { EditorCut, EditorRecord } from './editorCuts';

// The pictures of a cut's media are most of its text, and hardly ever change: each is a file of its own.

const mark = 'thumbnail:';

/** The cut with a name in the place of each picture, and the pictures, as data URLs, by these names. */
export async function takeOutThumbnails(
  cut: EditorCut,
): Promise<{ cut: EditorCut; thumbnails: ReadonlyMap<string, string> }> {
  const thumbnails = new Map<string, string>();
  const takeOut = async (record: EditorRecord) => {
    const { thumbnailUrl } = record;
    if (typeof thumbnailUrl !== 'string' || !thumbnailUrl.startsWith('data:')) return record;
    const name = mark + (await sha256OfText(thumbnailUrl));
    thumbnails.set(name, thumbnailUrl);
    return { ...record, thumbnailUrl: name };
  };
  return { cut: { ...cut, media: await Promise.all(cut.media.map(takeOut)) }, thumbnails };
}

/** Puts the pictures back. A medium does without one that can't be read. */
export async function putBackThumbnails(
  cut: EditorCut,
  read: (name: string) => Promise<string | undefined>,
): Promise<EditorCut> {
  const putBack = async (record: EditorRecord) => {
    const { thumbnailUrl } = record;
    if (typeof thumbnailUrl !== 'string' || !thumbnailUrl.startsWith(mark)) return record;
    return { ...record, thumbnailUrl: await read(thumbnailUrl) };
  };
  return { ...cut, media: await Promise.all(cut.media.map(putBack)) };
}
