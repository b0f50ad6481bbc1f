import { createListeners } from '@/common/listeners';
import { together } from '@/common/together';
import { isWebAddress } from '@/common/webAddress';
import type { SharedPersistence } from '@/storage/collections/databases';
import { createPersistentCollection } from '@/storage/collections/persistentCollection';
import { isImageNameTaken, maxNameLength, normalizeAvatarName } from '../../names';
import { isWritten, onlyValid } from '../../store/persistence';
import {
  isBeingDrawn,
  isPortraitBatch,
  isStudioImage,
  type PortraitBatch,
  type PortraitCell,
  type StudioImage,
} from '../records';

const mostBatches = 200;
const mostImages = 500;

export interface AvatarStudioStoreOptions {
  /** Null for none: then all of it lives as long as the page. */
  batches: SharedPersistence<PortraitBatch> | null;
  images: SharedPersistence<StudioImage> | null;
  now?(): number;
}

export interface AvatarStudioStore {
  /** The first load has ended, well or not. */
  readonly ready: boolean;
  readonly available: boolean;
  /** Loads the records. Never fails; the next call tries again what this one couldn't load. */
  hydrate(): Promise<void>;
  /** Batches and images come with the newest first, in the same list until something in it changes. */
  batches(): readonly PortraitBatch[];
  images(): readonly StudioImage[];
  batch(id: string): PortraitBatch | undefined;
  /** Whether pictures of it are still to come. */
  isRunning(batchId: string): boolean;
  isRestyling(avatarId: string): boolean;
  subscribe(listener: () => void): () => void;
  /** A new batch. It runs until it is settled. */
  begin(fields: Omit<PortraitBatch, 'id' | 'createdAt'>): PortraitBatch;
  /** Takes up a batch that an earlier page has left. */
  reopen(id: string): void;
  /** A batch as it is stored by now, which another window may have changed; nothing when it is gone. */
  reread(id: string): Promise<PortraitBatch | undefined>;
  /** Changes one picture. Also after the batch has ended: what comes late is paid for as well. */
  fill(batchId: string, index: number, cell: PortraitCell): Promise<void>;
  /** Ends a run. The oldest batches without a picture give way. */
  settle(batchId: string): Promise<void>;
  /** Leaves a batch alone that runs, here or in another window: what it brings is paid for. */
  removeBatch(id: string): Promise<void>;
  /** Answers nothing for a name or an address that can't be kept, for one image too many, or when it can't be stored. */
  saveImage(
    image: Pick<StudioImage, 'name' | 'url' | 'gender' | 'batchId'>,
  ): Promise<StudioImage | undefined>;
  renameImage(id: string, name: string): Promise<boolean>;
  removeImage(id: string): Promise<void>;
  /** Ends with the writes that were begun before. */
  settled(): Promise<void>;
}

/** The portraits that were drawn, and those that the user has kept. */
export function createAvatarStudioStore(options: AvatarStudioStoreOptions): AvatarStudioStore {
  const { now = Date.now } = options;
  const storedBatches = options.batches && onlyValid(options.batches, isPortraitBatch);
  const storedImages = options.images && onlyValid(options.images, isStudioImage);
  const batches = createPersistentCollection<PortraitBatch>({
    tag: 'studioStore',
    persistence: storedBatches,
    shared: { channel: 'tavrel-portrait-batches', persistence: storedBatches },
    failureMessage: '本机存储写入被拒绝',
  });
  const images = createPersistentCollection<StudioImage>({
    tag: 'studioStore',
    persistence: storedImages,
    shared: { channel: 'tavrel-portraits', persistence: storedImages },
    failureMessage: '本机存储写入被拒绝',
    rollsBack: true,
  });
  const listeners = createListeners();
  const running = new Set<string>();
  let sequence = 0;

  const newId = (prefix: string, time: number) => `${prefix}_${time.toString(36)}_${++sequence}`;

  /** Stores a batch, which stays in memory when that fails. */
  const keep = (write: Promise<unknown>) => isWritten(write, '批次落库失败');

  function mark(id: string, runs: boolean) {
    if (runs) running.add(id);
    else running.delete(id);
    listeners.call();
  }

  function isFreeName(name: string, exceptId?: string) {
    return (
      name.length > 0 && name.length <= maxNameLength && !isImageNameTaken(name, images.list(), exceptId)
    );
  }

  return {
    get ready() {
      return batches.ready && images.ready;
    },
    get available() {
      return batches.available && images.available;
    },
    hydrate: async () => void (await Promise.all([batches.hydrate(), images.hydrate()])),
    batches: batches.list,
    images: images.list,
    batch: batches.get,
    isRunning: id => running.has(id),
    isRestyling: avatarId => [...running].some(id => batches.get(id)?.sourceAvatarId === avatarId),
    subscribe(listener) {
      return together(batches.subscribe(listener), images.subscribe(listener), listeners.add(listener));
    },
    begin(fields) {
      const createdAt = now();
      const batch = { ...fields, id: newId('sb', createdAt), createdAt };
      void keep(batches.put(batch));
      mark(batch.id, true);
      return batch;
    },
    reopen: id => mark(id, true),
    async reread(id) {
      await batches.refresh(id);
      return batches.get(id);
    },
    async fill(batchId, index, cell) {
      const batch = batches.get(batchId);
      if (batch) await keep(batches.patch(batchId, { images: batch.images.with(index, cell) }));
    },
    async settle(batchId) {
      mark(batchId, false);
      const surplus = batches
        .list()
        .slice(mostBatches)
        .filter(({ id, images: drawn }) => !running.has(id) && !drawn.some(({ url }) => url));
      await Promise.all(surplus.map(({ id }) => keep(batches.remove(id))));
    },
    async removeBatch(id) {
      const batch = batches.get(id);
      if (batch && !running.has(id) && !isBeingDrawn(batch)) await batches.remove(id);
    },
    async saveImage({ name: typed, url: address, gender, batchId }) {
      const name = normalizeAvatarName(typed);
      const url = address.trim();
      if (!isFreeName(name) || !isWebAddress(url) || images.list().length >= mostImages) return undefined;
      const createdAt = now();
      const image: StudioImage = {
        id: newId('si', createdAt),
        name,
        url,
        createdAt,
        ...(gender && { gender }),
        ...(batchId && { batchId }),
      };
      return (await isWritten(images.put(image), '形象图片落库失败')) ? image : undefined;
    },
    async renameImage(id, typed) {
      const name = normalizeAvatarName(typed);
      if (!images.get(id) || !isFreeName(name, id)) return false;
      return isWritten(images.patch(id, { name }), '形象图片改名落库失败');
    },
    removeImage: id => images.remove(id),
    settled: async () => void (await Promise.all([batches.settled(), images.settled()])),
  };
}
