import { drafts, useDraft } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';
import { setStoryText } from '../../editor/projectEdits';
import { type ComicScope, scopeComic } from '../../project/chapters';
import { currentComic } from '../../project/patch';

/** The text fields that show a story, by project, node and scope. */
const fields = new Map<string, HTMLTextAreaElement>();

const keyOf = (nodeId: string, scope: ComicScope) => `${currentProject()?.id}/${nodeId}/${scope}`;

/** Answers how to withdraw it. */
export function addStoryField(nodeId: string, scope: ComicScope, field: HTMLTextAreaElement): () => void {
  const key = keyOf(nodeId, scope);
  fields.set(key, field);
  return () => void fields.delete(key);
}

const keptAt = (projectId: string, nodeId: string, scope: ComicScope) =>
  `comic-story/${projectId}/${nodeId}/${scope}`;

/** Keeps the story that a rewrite replaces, until the user has it back. */
export const keepStory = (projectId: string, nodeId: string, scope: ComicScope, story: string): void =>
  drafts.write(keptAt(projectId, nodeId, scope), story);

/** The story that a rewrite has replaced; nothing when there is none. Answers it, and how to forget it. */
export function useKeptStory(nodeId: string, scope: ComicScope) {
  const [story, , forget] = useDraft(keptAt(currentProject()?.id ?? '', nodeId, scope), '');
  return { story, forget };
}

/** As the user sees it: his last words may not have reached the comic. */
export const storyNow = (nodeId: string, scope: ComicScope): string =>
  fields.get(keyOf(nodeId, scope))?.value ?? scopeComic(currentComic(nodeId), scope).meta.sourceText ?? '';

/** As if the user had typed it: Ctrl+Z brings the old text back. False when the browser refuses. */
function typeOver(field: HTMLTextAreaElement, text: string): boolean {
  // The user may be writing elsewhere.
  const focused = document.activeElement;
  field.focus({ preventScroll: true });
  field.select();
  const isTyped = document.execCommand('insertText', false, text);
  field.setSelectionRange(0, 0);
  field.scrollTop = 0;
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return isTyped;
}

/** Puts a text in place of a story that is on screen, so that it can be undone. False when it isn't: the caller writes it. */
export function typeStory(nodeId: string, scope: ComicScope, text: string): boolean {
  const field = fields.get(keyOf(nodeId, scope));
  return field !== undefined && (typeOver(field, text) || setStoryText(nodeId, scope, text));
}
