import { create } from 'zustand';
import type { MentionSources } from './records';

/** What follows from the console's settings and the canvas's selection. A list that didn't change keeps its identity. */
export const useReferences = create<MentionSources>(() => ({
  assetMentionsEnabled: true,
  mentionableAssets: [],
  mentionPickerAssets: [],
  canvasMentionItems: [],
}));
