import { withoutUndefined } from '@/canvas/model/nodeData';
import { currentProject } from '@/projects/open/openProject';
import { readDialogue } from '../cast/voiceSegments';
import { nameMeant } from '../pages/prompt/pageCast';
import type { ComicPage, ComicPageText } from '../records';

const draftFields = ['scene', 'focus', 'composition', 'narration', 'dialogue', 'emotion'] as const;
export const pageTexts = [...draftFields, 'prompt'] as const satisfies ComicPageText[];

export type PageEditDraft = Record<ComicPageText, string>;

/** Where texts wait that the user hasn't saved yet. The pages of a copied comic have the same ids. */
export const pageEditPlace = (nodeId: string, pageId: string) =>
  `comic-page/${currentProject()?.id}/${nodeId}/${pageId}`;

/** The texts of a page that the user may edit. */
export function pageEditDraft({
  storyboard,
  prompt,
}: Pick<ComicPage, 'storyboard' | 'prompt'>): PageEditDraft {
  const texts = Object.fromEntries(draftFields.map(field => [field, storyboard[field] ?? '']));
  return { ...texts, prompt: prompt ?? '' } as PageEditDraft;
}

/** Which part of two lines is the same, whatever was corrected: 1 is all. */
function likeness(one: string, other: string): number {
  const rest = [...other];
  const shared = [...one].filter(sign => rest.includes(sign) && rest.splice(rest.indexOf(sign), 1));
  return shared.length / Math.max(one.length, other.length);
}

/**
 * Reads edited bubbles. Unchanged and corrected lines keep their speakers wherever they stand now. One that was written anew
 * gets who is left: the one of its place, or the next. "小满：走吧" names another speaker, who is no part of the bubble's text
 * if he is known.
 */
function editedBubbles(page: ComicPage, dialogue: string, names: readonly string[]) {
  const before = page.storyboard.dialogueLines?.filter(({ line }) => line?.trim()) ?? [];
  const labels = readDialogue(page.storyboard.dialogue, undefined, names).map(({ speaker }) => speaker);
  const left = [...before];
  const typed = dialogue.split('\n').flatMap(line => {
    const text = line.trim();
    if (!text) return [];
    const [read = { line: text }] = readDialogue(text, undefined, names);
    const { speaker: written = '' } = read;
    // A label that was left in a bubble stays there.
    const isSpeaker = !labels.includes(written) && before.some(({ speaker }) => speaker === written);
    const speaker = nameMeant(page, written, names) ?? (isSpeaker ? written : undefined);
    const bubble = speaker ? read.line : text;
    const at = left.findIndex(({ line: said }) => [text, read.line].includes(said.trim()));
    const [same] = at < 0 ? [] : left.splice(at, 1);
    if (speaker) return { bubble, said: { speaker, line: bubble } };
    // "他说：快走" is a corrected "他说快走", and no word of somebody who is called 他说.
    const isCorrected = before.some(
      ({ line: said }) => likeness(said, text) > Math.max(0.5, likeness(said, read.line)),
    );
    return { bubble, said: same?.line.trim() === text ? same : written && !isCorrected ? read : undefined };
  });
  const corrected = typed.map(({ bubble, said }) => {
    const [closest] = said
      ? []
      : left.toSorted((a, b) => likeness(b.line, bubble) - likeness(a.line, bubble));
    if (!closest || likeness(closest.line, bubble) < 0.5) return said;
    left.splice(left.indexOf(closest), 1);
    return { speaker: closest.speaker, line: bubble };
  });
  const lines = typed.map(({ bubble }, index) => {
    const [own, line] = [before[index], corrected[index]];
    if (line) return line;
    // Where lines have come or gone, a place tells nothing; but half of a long bubble is said by the same.
    const words = bubble.replace(/\p{P}+$/u, '');
    const whole = before.find(({ line: said }) => words && !dialogue.includes(said) && said.includes(words));
    if (!own || typed.length !== before.length) return { speaker: whole?.speaker, line: bubble };
    const [earlier] = left.splice(Math.max(left.indexOf(own), 0), 1);
    return { speaker: earlier?.speaker, line: bubble };
  });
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
