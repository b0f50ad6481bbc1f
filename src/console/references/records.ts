import type { ReferenceMentionItem } from '@/canvas/model/mentions/records';
import type { MediaKind } from '@/canvas/model/originality/records';
import type { LibraryItem } from '@/storage/library/records';

/** A medium of the canvas as the console shows and sends it. */
export interface ConsoleReferenceItem {
  kind: MediaKind;
  nodeId: string;
  url: string;
  /** The thumbnail's address: a small picture, or else the medium itself. */
  previewUrl: string;
  displayName: string;
  autoName?: string;
  /** The name that the user has given. */
  customName?: string;
  /** The index of the picture, in a node that holds several. */
  imageIndex: number;
  /** False for what comes with a selected group or fold stack. */
  removable: boolean;
  /** A card of a fold stack: without a free slot it is left out, instead of going to the backup pool. */
  dropOnOverflow?: boolean;
}

/** A selected node whose text goes with the run. */
export interface PromptSourceItem {
  nodeId: string;
  text: string;
}

/** The items that the prompt can mention with "@". */
export interface MentionSources {
  assetMentionsEnabled: boolean;
  /** The library's assets that the prompt may hold … */
  mentionableAssets: LibraryItem[];
  /** … and those of them that the picker offers for the task at hand. */
  mentionPickerAssets: LibraryItem[];
  canvasMentionItems: ReferenceMentionItem[];
}

export type ByKind<Value> = Record<MediaKind, Value>;
