import { useMemo } from 'react';
import type { ReferenceMentionItem } from '@/canvas/model/mentions/records';
import type { References } from '@/console/references/derive';
import { buildReferenceMentionItems } from '@/console/references/mentionItems';
import { useReferences } from '@/console/references/store';
import { useConsole } from '@/console/store';

/** The console shows no references while it writes texts; then the selected media are meant. */
const shownItems = ({ statusBarItems, selectedItems }: References) =>
  statusBarItems.length > 0 ? statusBarItems : selectedItems;

/** What the console refers to, under the names that it uses. */
export const currentReferenceItems = (): ReferenceMentionItem[] =>
  buildReferenceMentionItems(shownItems(useReferences.getState()), useConsole.getState().taskType);

export function useReferenceItems(): ReferenceMentionItem[] {
  const items = useReferences(shownItems);
  const taskType = useConsole(state => state.taskType);
  return useMemo(() => buildReferenceMentionItems(items, taskType), [items, taskType]);
}
