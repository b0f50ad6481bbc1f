import {
  assetManager,
  audioManager,
  cacheManager,
  conversationManager,
  customOptionsManager,
  libraryManager,
  thumbnailManager,
} from '@/storage/services';
import { projectManager } from './services';

/** The one entry to the page's storage. Each member is a manager's method; who needs more takes the manager. */
export const storageService = {
  projectManager,
  assetManager,
  thumbnailManager,
  cacheManager,
  libraryManager,
  conversationManager,
  audioManager,
  customOptionsManager,
};
