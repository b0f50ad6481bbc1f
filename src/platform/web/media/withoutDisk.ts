/*
 * Answers calls that would need a file system with fixed results, in the shape of a plain success,
 * an absent file, no choice made, or empty counts. The members keep no state, and only
 * `formatBytes` and `checkAssetFiles` use their arguments.
 */
import { formatBytes } from '@/common/formatBytes';
import { unsupportedResult } from '../../unsupported';

const noDrafts = async () => unsupportedResult('web.jianying');
const nothingChosen = async () => null;

/** The members about folders and paths, where callers expect another answer than "unsupported". */
export const membersWithoutDisk = {
  getDefaultStoragePath: async () => ({ success: true, defaultPath: 'cloud' }),
  getStorageConfig: async () => ({ success: true, rootPath: 'cloud' }),
  setStorageConfig: async () => ({ success: true }),
  formatBytes: async (bytes: number) => formatBytes(bytes),

  selectFolder: nothingChosen,
  selectSaveFile: nothingChosen,
  getPathForFile: async () => '',
  resolveAssetPath: async () => '',
  checkFileExists: async () => false,
  // Gives one null per address, so a caller that pairs answers with its list by index gets the
  // right length: three addresses give `[null, null, null]`.
  checkAssetFiles: async (addresses: string[]) => addresses.map(() => null),
  checkDirectory: async () => ({
    exists: false,
    isDirectory: false,
    accessible: false,
    error: unsupportedResult('web.checkDirectory').error,
  }),
  cloudMediaLocate: async () => ({ success: true, filePath: null, ext: null }),

  jianyingDetectRoot: nothingChosen,
  jianyingPickRoot: nothingChosen,
  jianyingBegin: noDrafts,
  jianyingPutFile: noDrafts,
  jianyingCommit: noDrafts,
  jianyingAbort: noDrafts,

  mediaGcNotePage: async () => false,
  // The plan keeps its full shape with zero counts, and the reason goes into `blocked` instead of
  // a rejection.
  mediaGcPlan: async () => ({
    token: '',
    files: 0,
    bytes: 0,
    blocked: unsupportedResult('web.mediaGc').error,
  }),
  mediaGcSweep: async () => ({ batch: null, moved: 0, bytes: 0, failed: [] }),
  mediaTrashList: async () => [],
  mediaTrashRestore: async () => ({ restored: 0, skipped: 0, failed: 0 }),
  mediaTrashPurge: async () => ({ removedBatches: 0, files: 0, bytes: 0, restored: 0, keptBatches: 0 }),
};
