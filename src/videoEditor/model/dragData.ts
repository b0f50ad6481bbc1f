import type { ElementType } from './elements';
import type { MediaType } from './media';
import type { ElementParams } from './params';

/** What an asset card carries while it is dragged to the timeline. */
export type AssetDragData = {
  id: string;
  name: string;
  /** An element of these types takes the card itself, in place of its track. */
  targetElementTypes?: readonly ElementType[];
} & (
  | { type: 'media'; mediaType: MediaType }
  | { type: 'text'; content: string; params?: ElementParams }
  | { type: 'sticker'; stickerId: string; intrinsicWidth?: number; intrinsicHeight?: number }
  | { type: 'graphic'; definitionId: string; params?: ElementParams }
  | { type: 'effect'; effectType: string }
  | { type: 'transition'; transitionType: string }
);
