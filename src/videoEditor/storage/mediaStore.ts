import { createSerialQueue } from '@/common/async';
import { EDITOR_STORE_NAMES, mediaDatabaseName, mediaDirectoryName } from '@/common/editorStores';
import { createLog } from '@/common/log';
import { ObjectStoreAdapter } from '@/common/ObjectStoreAdapter';
import { PrivateFileAdapter } from '@/common/PrivateFileAdapter';
import { toBitmapFile } from '@/common/vectorPictures/toBitmap';
import type { MediaAsset } from '../model/media';
import { isQuotaExceededError, StorageQuotaError } from './quota';
import type { MediaMetadataRecord } from './records';

const log = createLog('storage');

type InProject = { projectId: string };
type AssetAddress = InProject & { id: string };
type AssetInProject = InProject & { mediaAsset: MediaAsset };

const filesOf = (projectId: string) => new PrivateFileAdapter(mediaDirectoryName(projectId));
const recordsOf = (projectId: string) =>
  new ObjectStoreAdapter<MediaMetadataRecord>({
    dbName: mediaDatabaseName(projectId),
    storeName: EDITOR_STORE_NAMES.mediaMetadata,
  });

function writeRecord({ projectId, mediaAsset: { file, url: _url, ...facts } }: AssetInProject) {
  const value = { ...facts, size: file.size, lastModified: file.lastModified };
  return recordsOf(projectId).set({ key: facts.id, value });
}

/** Earlier versions kept vector pictures as they were. The store keeps no media types: they are known by their content. */
async function asDrawable(file: File): Promise<File> {
  const head = await file.slice(0, 256).text();
  if (!/^\s*<(svg|\?xml|!)/.test(head)) return file;
  return toBitmapFile(
    new File([file], file.name, { type: 'image/svg+xml', lastModified: file.lastModified }),
  );
}

async function toAsset(projectId: string, record: MediaMetadataRecord): Promise<MediaAsset | null> {
  const { size: _size, lastModified: _lastModified, ...facts } = record;
  const stored = await filesOf(projectId).get(record.id);
  if (!stored) return null;
  const file =
    record.type === 'image' && !stored.type ? await asDrawable(stored).catch(() => stored) : stored;
  return { ...facts, file, url: URL.createObjectURL(file) };
}

/** Each project's media: the files in a private directory, the facts about them in a database. */
export function createMediaStore() {
  // A large file takes seconds to write, and may be renamed, removed and brought back meanwhile.
  const inTurn = createSerialQueue();

  return {
    /** Answers the stored copy, under the name and type of the file that was given. */
    saveMediaAsset: ({ projectId, mediaAsset }: AssetInProject): Promise<File> =>
      inTurn(mediaAsset.id, async () => {
        const files = filesOf(projectId);
        try {
          await files.set({ key: mediaAsset.id, value: mediaAsset.file });
          await writeRecord({ projectId, mediaAsset });
          const { name, type, lastModified } = mediaAsset.file;
          const stored = await files.get(mediaAsset.id);
          return stored ? new File([stored], name, { type, lastModified }) : mediaAsset.file;
        } catch (error) {
          await files.remove(mediaAsset.id).catch(() => {});
          if (isQuotaExceededError({ error }))
            throw new StorageQuotaError({ requiredBytes: mediaAsset.file.size });
          throw error;
        }
      }),

    renameMediaAsset: ({ projectId, id, name }: AssetAddress & { name: string }): Promise<void> =>
      inTurn(id, async () => {
        const records = recordsOf(projectId);
        const record = await records.get(id);
        if (!record) throw new Error(`Media asset metadata not persisted yet: ${id}`);
        await records.set({ key: id, value: { ...record, name } });
      }),

    /** A removal that can be undone. A loaded asset's `file` is the stored file itself, so that one has to stay. */
    deleteMediaRecord: ({ projectId, id }: AssetAddress): Promise<void> =>
      inTurn(id, () => recordsOf(projectId).remove(id)),

    restoreMediaRecord: (input: AssetInProject): Promise<void> =>
      inTurn(input.mediaAsset.id, () => writeRecord(input)),

    /** Frees what `deleteMediaRecord` left. For when the project is opened: there is no history to undo then. */
    async sweepMediaFiles({ projectId }: InProject): Promise<void> {
      const files = filesOf(projectId);
      const names = await files.list();
      const recorded = new Set(await recordsOf(projectId).list());
      for (const name of names) if (!recorded.has(name)) await files.remove(name);
    },

    /** The caller revokes the asset's address. */
    async loadMediaAsset({ projectId, id }: AssetAddress): Promise<MediaAsset | null> {
      const record = await recordsOf(projectId).get(id);
      return record && toAsset(projectId, record);
    },

    async loadAllMediaAssets({ projectId }: InProject): Promise<MediaAsset[]> {
      const records = await recordsOf(projectId).getAll();
      const assets = await Promise.all(
        records.map(record =>
          toAsset(projectId, record).catch(error => log.warn('Skipping unreadable media:', record.id, error)),
        ),
      );
      return assets.flatMap(asset => asset ?? []);
    },

    deleteMediaAsset: ({ projectId, id }: AssetAddress): Promise<void> =>
      inTurn(id, async () => {
        await Promise.all([filesOf(projectId).remove(id), recordsOf(projectId).remove(id)]);
      }),

    async deleteProjectMedia({ projectId }: InProject): Promise<void> {
      await Promise.all([recordsOf(projectId).clear(), filesOf(projectId).clear()]);
    },

    async getProjectStorageInfo({ projectId }: InProject): Promise<{ mediaItems: number }> {
      return { mediaItems: (await recordsOf(projectId).list()).length };
    },
  };
}
