export type LibraryItemType = 'image' | 'video' | 'audio' | 'text';

/** A medium or a text that the user saved for reuse. */
export interface LibraryItem {
  id: string;
  /** An asset URL; empty for texts. */
  url: string;
  category: string;
  type: LibraryItemType;
  name: string;
  /** Pinyin initials of the name, for searches in Latin letters. */
  pinyinPrefix: string;
  /** The prompt that made the medium, or the saved text itself. */
  prompt: string;
  /** When it was saved. */
  timestamp: number;
  sourceTemplateId?: string;
  isSoraCharacter?: boolean;
  /** Written by the record sync when the medium is not in the cloud. */
  mediaState?: 'local-only' | 'upload-failed';
}
