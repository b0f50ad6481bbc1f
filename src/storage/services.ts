/*
 * Wires the storage services together as the module loads, by handing finished ones to those that
 * build on them. The order of the constants matters: the database comes first, the assets that are
 * made with it second, and thumbnails, cache and audio take both, since reading a `const` before
 * its own line has run throws. Conversations and custom options are made without either.
 */
import { createAssetManager } from './assets/assetManager';
import { createAudioManager } from './assets/audioManager';
import { createThumbnailManager } from './assets/thumbnailManager';
import { createConversationManager } from './conversations/conversationManager';
import { createCacheManager } from './database/cacheManager';
import { createDatabaseManager } from './database/databaseManager';
import { inspectStore } from './database/inspectStore';
import { createLibraryManager } from './library/libraryManager';
import { createCustomOptionsManager } from './presets/customOptions';

/** The page's storage: one instance of each service. */
export const databaseManager = createDatabaseManager();
export const assetManager = createAssetManager(databaseManager);
export const thumbnailManager = createThumbnailManager({ ...databaseManager, assets: assetManager });
export const cacheManager = createCacheManager({ database: databaseManager, assets: assetManager });
export const libraryManager = createLibraryManager(databaseManager);
export const audioManager = createAudioManager({ ...databaseManager, assets: assetManager });
export const conversationManager = createConversationManager();
export const customOptionsManager = createCustomOptionsManager();

/** For whoever looks into a user's data from the browser's console. */
Object.assign(globalThis, { inspectStore });
