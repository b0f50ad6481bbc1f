import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { positionAtLine } from '@/canvas/view/mentions/placement';
import type { PickerPosition } from '@/canvas/view/mentions/records';
import type { Trigger } from '../text/triggers';

/** An open picker, and the stretch of the prompt that its pick replaces. */
export interface PickerCall extends Trigger {
  kind: 'mention' | 'command';
  /** The prompt that the stretch is of. */
  prompt: string;
  /** A mention that is there is exchanged for another. */
  exchanges?: boolean;
  /** Kept then. */
  alias?: string;
  position: PickerPosition;
  selectedIndex: number;
}

function caretPosition(input: HTMLTextAreaElement | null): PickerPosition {
  const selection = getSelection();
  const isInEditor = selection?.rangeCount && input?.parentElement?.contains(selection.anchorNode);
  // A caret between two chips has no rectangle of its own.
  const line = (isInEditor && selection.getRangeAt(0).getClientRects()[0]) || input?.getBoundingClientRect();
  return line ? positionAtLine(line) : { top: 0, left: 0 };
}

export function usePickerCall(prompt: string, inputRef: RefObject<HTMLTextAreaElement | null>) {
  const [stored, setCall] = useState<PickerCall>();
  // An undo or a reset has made another prompt, in which the stretch means nothing.
  const call = stored?.prompt === prompt ? stored : undefined;
  const close = () => setCall(undefined);

  const closeWhenCaretLeft = useEffectEvent(() => {
    const caret = inputRef.current?.selectionStart ?? 0;
    const hasFocus = inputRef.current?.parentElement?.contains(document.activeElement);
    if (!call || !hasFocus || caret <= call.start || caret > call.end) close();
  });
  const isCalled = stored !== undefined;
  useEffect(() => {
    if (!isCalled) return;
    const check = () => closeWhenCaretLeft();
    document.addEventListener('keyup', check);
    return () => document.removeEventListener('keyup', check);
  }, [isCalled]);

  return {
    call,
    close,
    open(next: Omit<PickerCall, 'position' | 'selectedIndex'>) {
      // The picker stays at its sign while the filter grows.
      const position = call?.start === next.start ? call.position : caretPosition(inputRef.current);
      setCall({ ...next, position, selectedIndex: 0 });
    },
    select(selectedIndex: number) {
      setCall(open => (open && open.selectedIndex !== selectedIndex ? { ...open, selectedIndex } : open));
    },
  };
}
