import { isMacPlatform } from '@/platform/platformHost';

/** A key by its place on the keyboard, so that neither Caps Lock nor an input method changes it. */
export interface ShortcutChord {
  code: string;
  ctrl: boolean;
  meta: boolean;
  shift: boolean;
  alt: boolean;
}

export const modifierKeyLabel = () => (isMacPlatform() ? '⌘' : 'Ctrl');

export function chordOf({ code, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): ShortcutChord {
  return { code, ctrl: ctrlKey, meta: metaKey, shift: shiftKey, alt: altKey };
}

export function isSameChord(a: ShortcutChord, b: ShortcutChord): boolean {
  return (
    a.code === b.code && a.ctrl === b.ctrl && a.meta === b.meta && a.shift === b.shift && a.alt === b.alt
  );
}

export const isModifierCode = (code: string) =>
  /^(Control|Shift|Alt|Meta|OS)(Left|Right)$|^CapsLock$|^Fn$/.test(code);

const keyNames: Record<string, string> = {
  Space: '空格',
  Equal: '+',
  Minus: '-',
  Escape: 'Esc',
  NumpadAdd: '小键盘 +',
  NumpadSubtract: '小键盘 -',
};

export function formatChord(
  { code, ctrl, meta, shift, alt }: ShortcutChord,
  isMac = isMacPlatform(),
): string {
  const key = keyNames[code] ?? code.replace(/^Key(?=[A-Z]$)|^Digit(?=\d$)/, '');
  return isMac
    ? [ctrl && '⌃', alt && '⌥', shift && '⇧', meta && '⌘', key].filter(Boolean).join('')
    : [ctrl && 'Ctrl', meta && 'Win', alt && 'Alt', shift && 'Shift', key].filter(Boolean).join('+');
}

/** A letter with the system's own modifier: "⌘Z", "Ctrl+Z". */
export function formatLetterChord(letter: string, shift = false): string {
  const isMac = isMacPlatform();
  return formatChord({ code: `Key${letter}`, ctrl: !isMac, meta: isMac, alt: false, shift }, isMac);
}
