import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { followOffset } from '@/common/textChange';
import { readSelectionOffsets } from '@/console/prompt/editor/caret';
import type { TextRange } from '@/console/prompt/text/edits';

interface RememberedSelection {
  /** The script's selection, or its last one before the focus left. The script's end when it never had the focus. */
  read(): TextRange;
  /** Tells the caret's place after a change that the page itself has made. */
  placeAt(script: string, offset: number): void;
}

/** Dialogs and buttons take the selection away; what they do concerns the place where it was. */
export function useRememberedSelection(
  boxRef: RefObject<HTMLElement | null>,
  script: string,
  onSelect?: (selected: string) => void,
): RememberedSelection {
  const remembered = useRef<TextRange & { script: string }>(undefined);

  const remember = useEffectEvent(() => {
    const root = boxRef.current?.querySelector('[data-prompt-editor] [contenteditable]');
    if (!root || document.activeElement !== root) return;
    const range = readSelectionOffsets(root);
    if (!range) return;
    remembered.current = { ...range, script };
    onSelect?.(script.slice(range.start, range.end));
  });
  useEffect(() => {
    const listener = () => remember();
    document.addEventListener('selectionchange', listener);
    return () => document.removeEventListener('selectionchange', listener);
  }, []);

  return {
    read() {
      const last = remembered.current;
      if (!last) return { start: script.length, end: script.length };
      if (last.script === script) return { start: last.start, end: last.end };
      // The selected text has changed, and mustn't be replaced: only its place counts.
      const place = followOffset(last.script, script, last.end);
      return { start: place, end: place };
    },
    placeAt(changed, offset) {
      remembered.current = { start: offset, end: offset, script: changed };
    },
  };
}
