type KeyPress = Pick<KeyboardEvent, 'isComposing' | 'keyCode'>;

/**
 * The key belongs to an input method: its Enter confirms a word and its Escape drops one. The press that starts or
 * ends a composition is told by its key code only.
 */
export function isComposingKey(event: KeyPress | { nativeEvent: KeyPress }): boolean {
  const { isComposing, keyCode } = 'nativeEvent' in event ? event.nativeEvent : event;
  return isComposing || keyCode === 229;
}

/** For buttons: the browser presses one again and again while Enter is held, and each press may cost money. */
export function dropHeldEnter(event: Pick<KeyboardEvent, 'key' | 'repeat' | 'preventDefault'>): void {
  if (event.repeat && event.key === 'Enter') event.preventDefault();
}

/** "mod+shift+z". Ctrl and Command count as one. */
export const nameOfChord = ({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): string =>
  `${ctrlKey || metaKey ? 'mod+' : ''}${shiftKey ? 'shift+' : ''}${key.toLowerCase()}`;

/** The browser would load the page anew. */
export function isReloadKey({ key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  const isCommand = /Mac/.test(navigator.userAgent) ? metaKey : ctrlKey;
  return key === 'F5' || (isCommand && key?.toLowerCase() === 'r');
}

/** Hears of keys after all who listen to the window, also those who came later. Answers how to stop. */
export function listenToKeysLast(listener: (event: KeyboardEvent) => void): () => void {
  const queue = () => window.addEventListener('keydown', listener, { once: true });
  document.addEventListener('keydown', queue);
  return () => document.removeEventListener('keydown', queue);
}

/** What a press asks of a history. */
export function historyCommandOf(event: KeyboardEvent): 'undo' | 'redo' | undefined {
  // A field that the browser fills in tells of a press without a key.
  if (!event.key || isComposingKey(event) || event.altKey) return undefined;
  const chord = nameOfChord(event);
  if (chord === 'mod+z') return 'undo';
  return chord === 'mod+shift+z' || chord === 'mod+y' ? 'redo' : undefined;
}

/** Keys pressed here are text, not commands. */
export function isTypingTarget(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  return target.isContentEditable || target.matches('input, textarea, select');
}

/** As `isTypingTarget`, without sliders and boxes: they keep the focus after use, and take no text. */
export const takesText = (target: EventTarget | null): boolean =>
  isTypingTarget(target) &&
  !(target instanceof HTMLInputElement && /^(range|checkbox|radio|color|file|button)$/.test(target.type));

/** Ctrl+A, outside a text: the browser would light up every word of the interface, also that below a workbench. */
export const selectsInterface = ({ code, ctrlKey, metaKey, target }: KeyboardEvent): boolean =>
  code === 'KeyA' && (ctrlKey || metaKey) && !takesText(target);

/** In the field of what was just added. Until something is typed there, undo takes that away again. */
export const isUntyped = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('[data-untyped]') !== null;

/** A field commits what was typed when it is left. For when something happens that takes no focus from it in time. */
export function leaveFocusedField(): void {
  const field = document.activeElement;
  if (field instanceof HTMLElement && isTypingTarget(field)) field.blur();
}

/** As the `ref` of a field that the user has just asked for: what he types replaces its text. Nothing scrolls. */
export function takeFocus(input: HTMLInputElement | HTMLTextAreaElement | null): void {
  input?.focus({ preventScroll: true });
  input?.select();
}
