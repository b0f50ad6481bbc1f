import type { HostResult, ResultWith } from '../results';
import type { FilePiece, MediaBytes } from './assetStoreApi';

declare module './api' {
  interface HostApi {
    /** The folder in which Jianying keeps its drafts on this machine. */
    jianyingDetectRoot(): Promise<string | null>;
    /** Null when the user cancelled. */
    jianyingPickRoot(options?: { title?: string }): Promise<string | null>;
    /** `draftDir` exists only after the commit; `sep` separates the parts of this machine's paths. */
    jianyingBegin(draft: {
      root: string;
      draftName?: string;
    }): Promise<ResultWith<{ token: string; draftDir: string; sep: string }>>;
    /** `relPath` has "/" between its names on every system. */
    jianyingPutFile(file: {
      token: string;
      relPath: string;
      bytes: MediaBytes;
      piece?: FilePiece;
    }): Promise<HostResult>;
    /** After a failure the export stays open, to be aborted. */
    jianyingCommit(draft: {
      token: string;
      draftContent: string;
      draftMeta: string;
    }): Promise<ResultWith<{ path: string }>>;
    jianyingAbort(draft: { token: string }): Promise<HostResult>;
  }
}
