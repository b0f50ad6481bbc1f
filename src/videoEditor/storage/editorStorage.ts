/*
 * Flattens the methods of several separately created stores into one object, and adds questions
 * about browser support and free space. Because the stores are spread side by side, two methods of
 * the same name would silently replace one another, the later spread winning.
 */
import { ObjectStoreAdapter } from '@/common/ObjectStoreAdapter';
import { PrivateFileAdapter } from '@/common/PrivateFileAdapter';
import { createMediaStore } from './mediaStore';
import { createProjectStore } from './projectStore';
import { CONCEALED_HEADROOM_BYTES, estimateStorageQuota, isQuotaExceededError } from './quota';
import { createCustomStickersStore, createSavedSoundsStore } from './userCollections';

export function createEditorStorage() {
  // Kept out of the spread, so the count is reached through getStorageInfo.
  const { countProjects, ...projects } = createProjectStore();
  const isObjectStoreSupported = ObjectStoreAdapter.isSupported;
  const isPrivateFileStoreSupported = PrivateFileAdapter.isSupported;

  return {
    ...projects,
    ...createMediaStore(),
    ...createSavedSoundsStore(),
    ...createCustomStickersStore(),
    isQuotaExceededError,
    isObjectStoreSupported,
    isPrivateFileStoreSupported,
    // Media needs both: its facts go to the object store, its file to the private one.
    isFullySupported: () => isObjectStoreSupported() && isPrivateFileStoreSupported(),

    /** Without an estimate, the write itself has to tell. */
    async canStoreFile({ size }: { size: number }) {
      const { availableBytes, headroomBytes } = await estimateStorageQuota();
      // A file that exactly fills the available bytes still passes: 500 of 500 is allowed, 501 is
      // not.
      const isUnknown = availableBytes === null || headroomBytes === CONCEALED_HEADROOM_BYTES;
      return { canStore: isUnknown || size <= availableBytes, availableBytes };
    },

    getStorageInfo: async () => ({
      projects: await countProjects(),
      isObjectStoreSupported: isObjectStoreSupported(),
      isPrivateFileStoreSupported: isPrivateFileStoreSupported(),
    }),
  };
}

export type EditorStorageService = ReturnType<typeof createEditorStorage>;

/** The editor's one door to what it keeps: projects, their media, saved sounds and the user's stickers. */
export const editorStorage: EditorStorageService = createEditorStorage();
