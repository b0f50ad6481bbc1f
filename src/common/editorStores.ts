/**
 * Where the video editor keeps its data. The main page takes cuts out and puts them in, since they travel with their
 * projects, and removes those of deleted ones. The names stand in what users have stored, so they never change.
 */
export const EDITOR_DB_NAMES = {
  projects: 'video-editor-projects',
  media: 'video-editor-media',
  savedSounds: 'video-editor-saved-sounds',
  customStickers: 'video-editor-custom-stickers',
  legacyMeta: 'video-editor-meta',
} as const;

export const EDITOR_STORE_NAMES = {
  projects: 'projects',
  mediaMetadata: 'media-metadata',
  savedSounds: 'saved-sounds',
  customStickers: 'custom-stickers',
} as const;

/** The key of a cut's record as it was when parts of it couldn't be read. Such a record has no metadata, so no list shows it. */
export const damagedCutKey = (projectId: string): string => `${projectId}:damaged`;

/** The database with the records of one project's media. */
export function mediaDatabaseName(projectId: string): string {
  return `${EDITOR_DB_NAMES.media}-${projectId}`;
}

/** The private directory with the files of one project's media. A directory name can't hold a slash. */
export function mediaDirectoryName(projectId: string): string {
  return `media-files-${encodeURIComponent(projectId)}`;
}
