/** A sweep that fails with this keeps its plan: another window's is under way. */
export const sweptElsewhere = '另一个窗口正在清理，请稍后再试';

export interface MediaGcPlanResult {
  /** Names the plan for its sweep; empty when there is nothing to sweep. */
  token: string;
  files: number;
  bytes: number;
  /** "mixed": the folder holds something of the user's own. "shared": projects that can't be read may use it. */
  skippedDirs: { dir: string; reason: 'unreadable' | 'mixed' | 'shared' }[];
  scoped?: boolean;
  /** Why nothing may be collected. */
  blocked?: string;
}

export interface MediaGcSweepResult {
  batch: string | null;
  moved: number;
  bytes: number;
  failed: { rel: string; error: string }[];
}

export interface MediaTrashBatch {
  batch: string;
  createdAt: number;
  files: number;
  bytes: number;
  /** The paths of its first files. */
  sample: string[];
  /** Another installation made this batch, and only that one may touch it. */
  foreign: boolean;
}

export type MediaTrashRestoreResult = Record<'restored' | 'skipped' | 'failed', number>;
export type MediaTrashPurgeResult = Record<
  'removedBatches' | 'files' | 'bytes' | 'restored' | 'keptBatches',
  number
>;

declare module './api' {
  /**
   * `refs` is all that the page's own stores name, and `browser` an id of those stores: each browser has its own. These
   * reject with a text for the user.
   */
  interface HostApi {
    /** Says that a page is open. True when the host wants its `refs`, which other browsers' cleaning spares. */
    mediaGcNotePage(browser: string, refs?: string[]): Promise<boolean>;
    /** Counts what nothing names, among the media of `scope` when there is one. Touches nothing. */
    mediaGcPlan(refs: string[], scope?: readonly string[], browser?: string): Promise<MediaGcPlanResult>;
    mediaGcSweep(token: string, refs?: string[], browser?: string): Promise<MediaGcSweepResult>;
    mediaTrashList(): Promise<MediaTrashBatch[]>;
    /** One batch, or "all". */
    mediaTrashRestore(batch: string): Promise<MediaTrashRestoreResult>;
    mediaTrashPurge(batch: 'all', refs: string[], browser?: string): Promise<MediaTrashPurgeResult>;
  }
}
