import { withoutUndefined } from '@/canvas/model/nodeData';
import { dialogueOf } from '../cast/voiceSegments';
import type { ComicPage, ComicPageText } from '../records';

const draftFields = ['scene', 'focus', 'composition', 'narration', 'dialogue', 'emotion'] as const;
export const pageTexts = [...draftFields, 'prompt'] as const satisfies ComicPageText[];

export type PageEditDraft = Record<ComicPageText, string>;

/** The texts of a page that the user may edit. */
export function pageEditDraft({
  storyboard,
  prompt,
}: Pick<ComicPage, 'storyboard' | 'prompt'>): PageEditDraft {
  const texts = Object.fromEntries(draftFields.map(field => [field, storyboard[field] ?? '']));
  return { ...texts, prompt: prompt ?? '' } as PageEditDraft;
}

/**
 * Reads edited bubbles. Unchanged lines keep their speakers wherever they stand now; the others get those that are left, in
 * order. "小满：走吧" names another speaker, who is no part of the bubble's text.
 */
function editedBubbles({ storyboard }: ComicPage, dialogue: string, names: readonly string[]) {
  const left = storyboard.dialogueLines?.filter(({ line }) => line?.trim()) ?? [];
  const speakers = [...names, ...left.map(({ speaker }) => speaker)];
  const typed = dialogue.split('\n').flatMap(line => {
    const text = line.trim();
    if (!text) return [];
    const [read = { line: text }] = dialogueOf({ storyboard: { dialogue: text } });
    const isTold = read.speaker !== undefined && speakers.includes(read.speaker);
    const bubble = isTold ? read.line : text;
    const at = left.findIndex(said => said.line.trim() === bubble);
    const [said] = at < 0 ? [] : left.splice(at, 1);
    return { bubble, read, said: isTold ? read : said };
  });
  const lines = typed.map(({ bubble, read, said = left.shift() }) =>
    said ? { speaker: said.speaker, line: bubble } : read,
  );
  return {
    dialogue: typed.map(({ bubble }) => bubble).join('\n') || undefined,
    dialogueLines: lines.some(({ speaker }) => speaker)
      ? lines.map(({ speaker, line }) => withoutUndefined({ speaker, line }))
      : undefined,
  };
}

/** The page with the user's texts. `names` are the characters who may speak. */
export function withPageEdit(
  page: ComicPage,
  draft: PageEditDraft,
  names: readonly string[] = [],
): ComicPage {
  const before = pageEditDraft(page);
  const isSame = (field: keyof PageEditDraft) => draft[field].trim() === before[field].trim();
  if (pageTexts.every(isSame)) return page;
  const texts = Object.fromEntries(draftFields.map(field => [field, draft[field].trim() || undefined]));
  return withoutUndefined({
    ...page,
    storyboard: withoutUndefined({
      ...page.storyboard,
      ...texts,
      ...(!isSame('dialogue') && editedBubbles(page, draft.dialogue, names)),
    }),
    prompt: draft.prompt.trim() || undefined,
    status: page.image ? 'stale' : 'draft',
  });
}
