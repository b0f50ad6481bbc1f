import {
  EDITOR_DB_NAMES,
  EDITOR_STORE_NAMES,
  mediaDatabaseName,
  mediaDirectoryName,
} from '@/common/editorStores';
import { isRecord } from '@/common/isRecord';
import { ObjectStoreAdapter } from '@/common/ObjectStoreAdapter';
import { PrivateFileAdapter } from '@/common/PrivateFileAdapter';

/** One of the video editor's records. This room carries them without looking further into them. */
export type EditorRecord = { id: string } & Record<string, unknown>;

/** One project's records in the editor's databases. */
export interface EditorCut {
  project: Record<string, unknown>;
  media: EditorRecord[];
  /** The user's own stickers that the cut shows. The editor keeps them for all projects together. */
  stickers: EditorRecord[];
}

interface StickerList {
  id?: string;
  stickers: EditorRecord[];
  lastModified: string;
}

const stickerListKey = 'user-stickers';

const projects = new ObjectStoreAdapter<Record<string, unknown>>({
  dbName: EDITOR_DB_NAMES.projects,
  storeName: EDITOR_STORE_NAMES.projects,
});
const stickerLists = new ObjectStoreAdapter<StickerList>({
  dbName: EDITOR_DB_NAMES.customStickers,
  storeName: EDITOR_STORE_NAMES.customStickers,
});
const mediaOf = (projectId: string) =>
  new ObjectStoreAdapter<EditorRecord>({
    dbName: mediaDatabaseName(projectId),
    storeName: EDITOR_STORE_NAMES.mediaMetadata,
  });

/** The files of a project's media, by the ids of their records. */
export const cutFilesOf = (projectId: string) => new PrivateFileAdapter(mediaDirectoryName(projectId));

const readStickers = async () => (await stickerLists.get(stickerListKey))?.stickers ?? [];

/** Reads a project's cut; nothing where there is none, or only a damaged one. */
export async function readEditorCut(projectId: string): Promise<EditorCut | undefined> {
  const databases = await indexedDB.databases();
  if (!databases.some(({ name }) => name === EDITOR_DB_NAMES.projects)) return undefined;
  const project = await projects.get(projectId);
  if (!isRecord(project?.metadata)) return undefined;
  const text = JSON.stringify(project);
  return {
    project,
    media: await mediaOf(projectId).getAll(),
    stickers: text.includes('"custom:')
      ? (await readStickers()).filter(({ id }) => text.includes(JSON.stringify(id)))
      : [],
  };
}

/** Puts a cut in the place of the project's own. Its media's files come by themselves. */
export async function writeEditorCut(
  { id, name }: { id: string; name: string },
  { project, media, stickers }: EditorCut,
): Promise<void> {
  const records = mediaOf(id);
  for (const value of media) await records.set({ key: value.id, value });
  const known = await readStickers();
  const added = stickers.filter(sticker => !known.some(other => other.id === sticker.id));
  if (added.length > 0) {
    const lastModified = new Date().toISOString();
    await stickerLists.set({ key: stickerListKey, value: { stickers: [...known, ...added], lastModified } });
  }
  // After its media, and before those of the last cut go: a full disk leaves neither without them.
  const metadata = { ...(project.metadata as object), id, name, updatedAt: new Date().toISOString() };
  await projects.set({ key: id, value: { ...project, id, metadata } });
  const used = new Set(media.map(record => record.id));
  for (const key of await records.list()) if (!used.has(key)) await records.remove(key);
}
