import { drafts } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';
import { setStoryText } from '../../editor/projectEdits';
import { type ComicScope, scopeComic } from '../../project/chapters';
import { currentComic } from '../../project/patch';

/** The text fields that show a story, by project, node and scope. */
const fields = new Map<string, HTMLTextAreaElement>();

const storyKey = (nodeId: string, scope: ComicScope) => `${currentProject()?.id}/${nodeId}/${scope}`;

/** Registers a story's text field, and answers how to withdraw it. */
export function addStoryField(nodeId: string, scope: ComicScope, field: HTMLTextAreaElement): () => void {
  const key = storyKey(nodeId, scope);
  fields.set(key, field);
  return () => void fields.delete(key);
}

const keptAt = (projectId: string, nodeId: string, scope: ComicScope) =>
  `comic-story/${projectId}/${nodeId}/${scope}`;

const mostKept = 8;
/** The limit for all kept stories together: longer drafts aren't stored. */
const mostCharacters = 180_000;

/** The kept stories. An earlier version has stored a single text instead of a list. */
function readKept(place: string): string[] {
  const only = drafts.read(place, '');
  return only ? [only] : drafts.read<string[]>(place, []);
}

function writeKept(place: string, stories: readonly string[]): void {
  const kept = [...new Set(stories)].filter(story => story.trim()).slice(-mostKept);
  const fits = (_: string, index: number) =>
    index === kept.length - 1 || kept.slice(index).join('').length < mostCharacters;
  drafts.write(place, kept.filter(fits));
}

/** Keeps the story that a rewrite replaces, with the last few before it. */
export function keepStory(projectId: string, nodeId: string, scope: ComicScope, story: string): void {
  const place = keptAt(projectId, nodeId, scope);
  writeKept(place, [...readKept(place), story]);
}

const placeNow = (nodeId: string, scope: ComicScope) => keptAt(currentProject()?.id ?? '', nodeId, scope);

/** The replaced stories, the last one at the end, without the one on screen. */
export const keptStories = (nodeId: string, scope: ComicScope, shown: string): string[] =>
  readKept(placeNow(nodeId, scope)).filter(story => story !== shown);

/**
 * Brings back the story that was replaced last. The present one goes to the other end of the list, so that repeating
 * this leads through all and back.
 */
export function restoreStory(nodeId: string, scope: ComicScope): void {
  const replaced = storyNow(nodeId, scope);
  const kept = keptStories(nodeId, scope, replaced);
  const story = kept.pop();
  if (story && typeStory(nodeId, scope, story)) writeKept(placeNow(nodeId, scope), [replaced, ...kept]);
}

/** The story as the user sees it. His last words may not have reached the comic yet. */
export const storyNow = (nodeId: string, scope: ComicScope): string =>
  fields.get(storyKey(nodeId, scope))?.value ?? scopeComic(currentComic(nodeId), scope).meta.sourceText ?? '';

/**
 * Replaces a field's text as if the user had typed, so that Ctrl+Z brings the old text back. Answers false when the
 * browser refuses.
 */
function typeOver(field: HTMLTextAreaElement, text: string): boolean {
  // The user may be writing in another field, which gets the focus back below.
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
 * Replaces a story that is on screen, so that the user can undo it. Answers false when the story isn't on screen: then
 * the caller writes the text.
 */
export function typeStory(nodeId: string, scope: ComicScope, text: string): boolean {
  const field = fields.get(storyKey(nodeId, scope));
  return field !== undefined && (typeOver(field, text) || setStoryText(nodeId, scope, text));
}
