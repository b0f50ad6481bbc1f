import { useRef, useState } from 'react';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';

interface InlineRenameProps {
  name: string;
  maxLength: number;
  'aria-label': string;
  /** Hears of a name that is neither blank nor the old one. */
  onRename(name: string): void;
  onClose(): void;
}

/** Takes the place of a name while it is changed. Enter or leaving the field keeps the new one, Escape the old. */
export function InlineRename({ name, onRename, onClose, ...field }: InlineRenameProps) {
  const [typed, setTyped] = useState(name);
  const isOver = useRef(false);

  function end(isKept: boolean) {
    // Enter takes the field away, which then also loses the focus.
    if (isOver.current) return;
    isOver.current = true;
    const next = typed.trim();
    onClose();
    if (isKept && next && next !== name) onRename(next);
  }
  return (
    <TextField
      {...field}
      autoFocus
      value={typed}
      onChange={setTyped}
      onBlur={() => end(true)}
      onClick={event => event.stopPropagation()}
      onKeyDown={event => {
        if (isComposingKey(event)) return;
        if (event.key === 'Enter') end(true);
        if (event.key !== 'Escape') return;
        // The window behind would close.
        event.stopPropagation();
        end(false);
      }}
    />
  );
}
