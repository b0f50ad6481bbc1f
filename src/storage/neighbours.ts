import { createSeams } from '@/common/seams';

/** What the storage needs of the cloud's media store. Without one, every medium is on this device or nowhere. */
interface StorageNeighbours {
  /** Those of the hashes whose bytes the cloud holds. */
  inCloud(hashes: string[]): Promise<string[]>;
  /** Why a medium won't come by itself; nothing when it is here or on its way. */
  unreachableReasonOf(hash: string): 'local-only' | 'upload-failed' | undefined;
  /** Hears of media that have been downloaded in the background. Answers how to stop. */
  onMediaDownloaded(listener: (hash: string) => void): () => void;
}

export const { neighbours: storageNeighbours, connect: connectStorage } = createSeams<StorageNeighbours>(
  'storage',
  {
    inCloud: async () => [],
    unreachableReasonOf: () => undefined,
    onMediaDownloaded: () => () => {},
  },
);
