import { isTypingTarget } from '@/kit/keys';

const namedKeys = new Set([
  'up',
  'down',
  'left',
  'right',
  '/',
  '?',
  '.',
  'enter',
  'tab',
  'space',
  'escape',
  'esc',
  'backspace',
  'delete',
  'home',
  'end',
]);

const isBindableKey = (name: string) => /^[a-z0-9]$/.test(name) || namedKeys.has(name);

function isApplePlatform(): boolean {
  return /Mac|iPhone|iPod|iPad/.test(globalThis.navigator?.platform ?? '');
}

export const primaryModifierLabel = () => (isApplePlatform() ? '⌘' : 'Ctrl');
export const alternateModifierLabel = () => (isApplePlatform() ? '⌥' : 'Alt');

/** Letters and digits follow the physical key, whatever the layout. */
export function normalizeKeyEvent({ key = '', code = '' }: { key?: string; code?: string }): string | null {
  const typed = key.toLowerCase();
  if (code === 'Space' || typed === ' ' || typed === 'spacebar') return 'space';
  const name = /^(?:Key|Digit)(\w)$/.exec(code)?.[1]?.toLowerCase() ?? typed.replace(/^arrow/, '');
  return isBindableKey(name) ? name : null;
}

/** A slider keeps the focus after a drag, and would leave the editor without its keys if it counted as a field. */
export function isTextField(target: EventTarget | null): boolean {
  return isTypingTarget(target) && !(target instanceof HTMLInputElement && target.type === 'range');
}

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'target'
>;

/** The keys' name, such as "ctrl+shift+z". Null for a key that can't be bound, or types text where it was pressed. */
export function getKeybindingString(event: KeyPress): string | null {
  const name = normalizeKeyEvent(event);
  const primary = isApplePlatform() ? event.metaKey : event.ctrlKey;
  if (!name || (!primary && !event.altKey && isTextField(event.target))) return null;
  return [primary && 'ctrl', event.altKey && 'alt', event.shiftKey && 'shift', name]
    .filter(Boolean)
    .join('+');
}
