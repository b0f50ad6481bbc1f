import { useEffect } from 'react';
import { director } from '../../store/director';

/** What lies over the desk has the keys: Delete in a capture's viewer isn't meant for the scene. */
const overDesk = '[role="dialog"], [role="menu"]';

/** A slider that was dragged keeps the focus, and types nothing. */
const typedIn = 'input:not([type="range"], [type="checkbox"]), textarea, select, [contenteditable="true"]';

/** After a look at a camera's pictures, Delete isn't meant for the camera. */
const besideScene = 'aside[aria-label="属性"]';

const commandKeys: Record<string, () => void> = {
  c: director.copySelectedObjects,
  v: director.pasteClipboardObjects,
  z: director.undo,
};

/** Copy, paste, undo and delete, while the desk is open and nothing is typed in. */
export function useDeskKeys(): void {
  useEffect(() => {
    const listener = (event: KeyboardEvent) => {
      const { key, target, ctrlKey, metaKey, shiftKey, altKey } = event;
      if (event.defaultPrevented || (target instanceof Element && target.closest(`${typedIn}, ${overDesk}`)))
        return;
      const isCommand = ctrlKey || metaKey;
      let act = isCommand ? commandKeys[key.toLowerCase()] : undefined;
      if (key.toLowerCase() === 'z' && shiftKey) act = undefined;
      const isOnScene = !(target instanceof Element && target.closest(besideScene));
      if (!isCommand && !altKey && isOnScene && (key === 'Delete' || key === 'Backspace'))
        act = director.deleteSelectedObject;
      if (!act) return;
      event.preventDefault();
      act();
    };
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}
