import { useEffect } from 'react';
import { placeOfUser } from '@/kit/turns';
import { director } from '../../store/director';

/** Dialogs and menus over the desk get the keys: Delete in a capture's viewer isn't meant for the scene. */
const overDesk = '[role="dialog"], [role="menu"]';

/** Elements in which the user types. A slider isn't one, though it keeps the focus after a drag. */
const typedIn = 'input:not([type="range"], [type="checkbox"]), textarea, select, [contenteditable="true"]';

/** The inspector, where Delete doesn't delete objects: the user may be looking at a camera's pictures. */
const besideScene = 'aside[aria-label="属性"]';

const commandKeys: Record<string, () => void> = {
  c: director.copySelectedObjects,
  v: director.pasteClipboardObjects,
  z: director.undo,
};

/** The shortcuts for copy, paste, undo and delete, while the user isn't typing. */
export function useDeskKeys(): void {
  useEffect(() => {
    const listener = (event: KeyboardEvent) => {
      const { key, target, ctrlKey, metaKey, shiftKey, altKey } = event;
      const place = placeOfUser(target);
      if (event.defaultPrevented || place?.closest(overDesk)) return;
      if (target instanceof Element && target.closest(typedIn)) return;
      const isCommand = ctrlKey || metaKey;
      let act = isCommand ? commandKeys[key.toLowerCase()] : undefined;
      if (key.toLowerCase() === 'z' && shiftKey) act = undefined;
      if (!isCommand && !altKey && !place?.closest(besideScene) && (key === 'Delete' || key === 'Backspace'))
        act = director.deleteSelectedObject;
      if (!act) return;
      event.preventDefault();
      act();
    };
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}
