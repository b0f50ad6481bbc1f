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

/** By project, node and scope: stories that were replaced while they weren't on screen, and by what. */
const replacedUnseen = new Map<string, { earlier: string; text: string }>();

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

/**
 * Puts a text in place of a story that is on screen, so that it can be undone. False when it isn't on screen: the caller
 * writes it, and `typeUnseen` makes up for the rest.
 */
export function typeStory(nodeId: string, scope: ComicScope, text: string): boolean {
  const key = keyOf(nodeId, scope);
  const field = fields.get(key);
  if (field) return typeOver(field, text) || setStoryText(nodeId, scope, text);
  replacedUnseen.set(key, { earlier: scopeComic(currentComic(nodeId), scope).meta.sourceText ?? '', text });
  return false;
}

/** Lets the user undo, once the story is on screen, what replaced it before. */
export function typeUnseen(nodeId: string, scope: ComicScope): void {
  const key = keyOf(nodeId, scope);
  const [field, replaced] = [fields.get(key), replacedUnseen.get(key)];
  if (!field || !replaced) return;
  replacedUnseen.delete(key);
  if (field.value !== replaced.text) return;
  field.value = replaced.earlier;
  typeOver(field, replaced.text);
}
