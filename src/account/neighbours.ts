import { createSeams } from '@/common/seams';

/** What the browser edition would lose with an account's local data. NaN where it couldn't be counted. */
export interface AccountDataCounts {
  /** Projects with changes that the cloud lacks. */
  projects: number;
  /** Generation results that no project holds yet. */
  outbox: number;
  /** Media whose upload failed, so that only this browser has them. */
  failedMedia: number;
  toolboxes: number;
  songs: number;
  conversations: number;
  speeches: number;
  /** Digital humans and their films. */
  avatars: number;
  /** Recipes, assistants, templates, presets and the like. */
  others: number;
}

/** What the account room needs of later rooms. They hand it in at start-up. */
export interface AccountNeighbours {
  /** The folder that holds the user's media, as this page last knew it. */
  readStorageRoot(): string;
  /** The folder as the host knows it; a user who never chose one gets the default. */
  resolveStorageRoot(): Promise<string>;
  setStorageRoot(path: string): Promise<void>;

  /** The rest concerns the browser edition, where an account's work lives in the browser until it has synced. */
  countAccountData(): Promise<AccountDataCounts>;
  wipeAccountData(options?: { switching?: boolean; accountDeleted?: boolean }): Promise<void>;
  countPendingUploads(): Promise<number>;
  countPendingRecords(): Promise<number>;
  /** Projects with changes that the cloud lacks. */
  countUnsyncedProjects(): number;
  /** The names of those among them that wait for the user's decision. */
  namesInConflict(): string[];
  uploadWaitingProjects(): Promise<void>;
  /** Writes the projects index, sends the records that wait, without retries, and gives back the projects of all tabs. */
  flushAccountData(): Promise<void>;
  clearAccountCaches(): void;
  stopRecordSync(): Promise<void>;
  reloadPage(): void;
}

/** A page without those rooms has nothing to lose. */
const nobody: AccountNeighbours = {
  readStorageRoot: () => '',
  resolveStorageRoot: async () => '',
  setStorageRoot: async () => {},
  countAccountData: async () => ({
    projects: 0,
    outbox: 0,
    failedMedia: 0,
    toolboxes: 0,
    songs: 0,
    conversations: 0,
    speeches: 0,
    avatars: 0,
    others: 0,
  }),
  wipeAccountData: async () => {},
  countPendingUploads: async () => 0,
  countPendingRecords: async () => 0,
  countUnsyncedProjects: () => 0,
  namesInConflict: () => [],
  uploadWaitingProjects: async () => {},
  flushAccountData: async () => {},
  clearAccountCaches: () => {},
  stopRecordSync: async () => {},
  reloadPage: () => {},
};

export const { neighbours, connect: connectAccountNeighbours } = createSeams('account', nobody);
