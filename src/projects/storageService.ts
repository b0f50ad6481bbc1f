import { formatBytes } from '@/common/formatBytes';
import { resolveAssetUrl } from '@/storage/media/displayUrl';
import {
  assetManager,
  audioManager,
  cacheManager,
  conversationManager,
  customOptionsManager,
  databaseManager,
  libraryManager,
  thumbnailManager,
} from '@/storage/services';
import { getLegacyMedium } from './legacyMedia';
import { projectManager, projectPackages, storedProjects } from './services';

/** The one entry to the page's storage: the managers' methods by the names under which every room knows them. */
export const storageService = {
  dbManager: databaseManager,
  assetManager,
  thumbnailManager,
  cacheManager,
  projectManager,
  libraryManager,
  conversationManager,
  audioManager,
  customOptionsManager,

  createOrGetAsset: assetManager.createOrGetAsset,
  deleteAsset: assetManager.deleteAsset,
  getAllAssets: assetManager.getAllAssets,
  findByHashPublic: assetManager.findByHash,

  saveThumbnail: thumbnailManager.saveThumbnail,
  getThumbnail: thumbnailManager.getThumbnail,
  clearThumbnailCache: thumbnailManager.clearThumbnailCache,
  generateThumbnail: (blob: Blob, maxSize = 600) => thumbnailManager.generateThumbnail(blob, maxSize),

  saveProject: projectManager.saveProject,
  saveProjectLocal: projectManager.saveProjectLocal,
  pushProjectToCloud: projectManager.pushProjectToCloud,
  loadProject: projectManager.loadProject,
  deleteProject: projectManager.deleteProject,
  exportProject: projectManager.exportProject,
  listAllProjectMetas: storedProjects.listAllProjectMetas,
  listAllProjectIds: storedProjects.listAllProjectIds,
  exportProjectPackage: projectPackages.exportProjectPackage,
  importProjectPackage: projectPackages.importProjectPackage,

  saveToLibrary: libraryManager.saveToLibrary,
  getLibraryAssets: libraryManager.getLibraryAssets,
  getNonSoraLibraryAssets: libraryManager.getNonSoraLibraryAssets,
  deleteFromLibrary: libraryManager.deleteFromLibrary,
  batchDeleteFromLibrary: libraryManager.batchDeleteFromLibrary,
  saveTextToLibrary: libraryManager.saveTextToLibrary,
  updateAsset: libraryManager.updateAsset,
  batchUpdateAssets: libraryManager.batchUpdateAssets,
  exportAssets: libraryManager.exportAssets,
  importAssets: libraryManager.importAssets,

  clearDatabase: cacheManager.clearDatabase,
  clearAll: cacheManager.clearDatabase,
  getCacheStats: cacheManager.getCacheStats,
  switchToLocalStorage: cacheManager.switchToLocalStorage,

  getChatConversations: conversationManager.getChatConversations,
  saveChatConversation: conversationManager.saveChatConversation,
  deleteChatConversation: conversationManager.deleteChatConversation,
  migrateConversationsToFiles: conversationManager.migrateConversationsToFiles,
  flushConversations: conversationManager.flushConversations,

  saveAudioAsset: audioManager.saveAudioAsset,
  saveAudioAssetWithMetadata: audioManager.saveAudioAssetWithMetadata,
  getAudioMetadata: audioManager.getAudioMetadata,
  getAllAudioMetadata: audioManager.getAllAudioMetadata,

  hydrateCustomOptions: customOptionsManager.hydrate,
  getCustomOptions: customOptionsManager.list,
  createCustomOption: customOptionsManager.create,
  updateCustomOption: customOptionsManager.update,
  deleteCustomOption: customOptionsManager.remove,
  markCustomOptionShared: customOptionsManager.markShared,
  setCustomOptionUploadedCover: customOptionsManager.markUploadedCover,
  getCustomPromptMapSync: customOptionsManager.getPromptMapSync,
  getCustomNameMapSync: customOptionsManager.getNameMapSync,
  getCustomTemplateIdMapSync: customOptionsManager.getTemplateIdMapSync,

  formatBytes,
  resolveAssetUrl,
  getAsset: (id: string) => getLegacyMedium(databaseManager, id),
};
