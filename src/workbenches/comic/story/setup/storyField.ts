import { currentProject } from '@/projects/open/openProject';
import { setStoryText } from '../../editor/projectEdits';
import type { ComicScope } from '../../project/chapters';

/** The text fields that show a story, by project, node and scope. */
const fields = new Map<string, HTMLTextAreaElement>();

const keyOf = (nodeId: string, scope: ComicScope) => `${currentProject()?.id}/${nodeId}/${scope}`;

/** Answers how to withdraw it. */
export function addStoryField(nodeId: string, scope: ComicScope, field: HTMLTextAreaElement): () => void {
  const key = keyOf(nodeId, scope);
  fields.set(key, field);
  return () => void fields.delete(key);
}

/**
 * Puts a text in place of a story that is on screen, as if it were typed: Ctrl+Z brings the old one back. False when it
 * isn't on screen.
 */
export function typeStory(nodeId: string, scope: ComicScope, text: string): boolean {
  const field = fields.get(keyOf(nodeId, scope));
  if (!field) return false;
  // The user may be writing elsewhere.
  const focused = document.activeElement;
  field.focus({ preventScroll: true });
  field.select();
  const isTyped = document.execCommand('insertText', false, text);
  field.setSelectionRange(0, 0);
  field.scrollTop = 0;
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return isTyped || setStoryText(nodeId, scope, text);
}
