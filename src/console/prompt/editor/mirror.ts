import type { MouseEvent, RefObject } from 'react';

/**
 * The editor keeps its text and caret in a hidden text area, the mirror. Hosts hold on to that: they focus it, read
 * the caret from it, measure it, and leave their wishes on it before they change the prompt.
 */

export interface MirrorRequests {
  caret?: number;
  shouldFocus: boolean;
  scrollTop?: number;
}

/** Asks for the focus and this caret in the prompt that is about to be set. */
export function placePromptCaret(input: HTMLTextAreaElement | null, index: number): void {
  if (!input) return;
  // The caret isn't cut to the mirror's length: the coming prompt may be longer.
  const caret = Math.max(0, index);
  input.dataset.promptCursorIndex = String(caret);
  input.dataset.promptShouldFocus = '1';
  input.setSelectionRange(caret, caret);
}

/** Gives the editor the focus and this caret in the prompt as it is. */
export function focusPromptAt(input: HTMLTextAreaElement | null, index: number): void {
  input?.setSelectionRange(index, index);
  input?.focus({ preventScroll: true });
}

/** As the `onMouseDown` of the box around a prompt: a press on bare ground, above or below the line, means the text. */
export const focusFromAround = (input: RefObject<HTMLTextAreaElement | null>) => (event: MouseEvent) => {
  const { target, currentTarget: box } = event;
  const isBare = target === box || (target instanceof Element && target.parentElement === box);
  if (event.button !== 0 || !isBare || !input.current) return;
  event.preventDefault();
  focusPromptAt(input.current, input.current.value.length);
};

/** Longer than it takes to press a key twice. */
const unseenMs = 1000;

/**
 * Gives the focus to a prompt that has just come up. The Enter that brought it may come twice, and the second one must
 * not run, and pay for, what nobody has seen yet.
 */
export function focusUnseenPrompt(input: HTMLElement | null): void {
  const editor = input?.parentElement;
  if (!editor) return;
  input.focus({ preventScroll: true });
  const holding = new AbortController();
  function hold(event: Event) {
    const isEnter = event instanceof KeyboardEvent && event.key === 'Enter';
    if (!isEnter || !editor?.contains(event.target as Node)) return holding.abort();
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  for (const type of ['keydown', 'input', 'pointerdown'])
    window.addEventListener(type, hold, { capture: true, signal: holding.signal });
  setTimeout(() => holding.abort(), unseenMs);
}

export function takeMirrorRequests({ dataset }: HTMLTextAreaElement): MirrorRequests {
  const number = (text: string | undefined) =>
    text && Number.isFinite(Number(text)) ? Number(text) : undefined;
  const requests = {
    caret: number(dataset.promptCursorIndex),
    shouldFocus: dataset.promptShouldFocus === '1',
    scrollTop: number(dataset.promptScrollTop),
  };
  delete dataset.promptCursorIndex;
  delete dataset.promptShouldFocus;
  delete dataset.promptScrollTop;
  return requests;
}

export function writeMirror(mirror: HTMLTextAreaElement, text: string, caret: number): void {
  if (mirror.value !== text) mirror.value = text;
  if (mirror.selectionStart !== caret || mirror.selectionEnd !== caret)
    mirror.setSelectionRange(caret, caret);
}

/** Heard by the editor on its mirror. */
export const flushEvent = 'prompt-flush';

/** Ends a composition and reports the text at once, so that a run takes all that is on screen. */
export function flushPromptEditor(input: HTMLTextAreaElement | null): void {
  input?.dispatchEvent(new Event(flushEvent));
}
