import { type KeyboardEvent, useRef } from 'react';
import { isComposingKey } from '../keys';
import { ownEscape } from '../overlays/overlayStack';
import './textField.css';

interface RenameFieldProps {
  name: string;
  'aria-label': string;
  maxLength?: number;
  /** In place of a text field's look. */
  className?: string;
  /** Hears of a name that is neither blank nor the old one. */
  onRename(name: string): void;
  onClose(): void;
}

/** Takes the place of a name while it is changed. Enter or leaving the field keeps the new one, Escape the old. */
export function RenameField({ name, className = 'cx-field', onRename, onClose, ...field }: RenameFieldProps) {
  const isOver = useRef(false);

  function end(typed: string) {
    // Enter takes the field away, which then also loses the focus.
    if (isOver.current) return;
    isOver.current = true;
    onClose();
    const next = typed.trim();
    if (next && next !== name) onRename(next);
  }
  function takeKey(event: KeyboardEvent<HTMLInputElement>) {
    // Enter and Escape first serve the input method.
    if (isComposingKey(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The window behind would close.
    event.stopPropagation();
    end(event.key === 'Enter' ? event.currentTarget.value : name);
  }
  return (
    <input
      {...field}
      {...ownEscape}
      className={className}
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to type here
      autoFocus
      defaultValue={name}
      onFocus={event => event.currentTarget.select()}
      onClick={event => event.stopPropagation()}
      onBlur={event => end(event.currentTarget.value)}
      onKeyDown={takeKey}
    />
  );
}
