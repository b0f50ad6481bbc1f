/*
 * Edits one text in an input laid over the canvas. Each change goes into the shared `textEntry`;
 * Enter or a loss of focus commits it, and Escape discards it.
 */
import type { FocusEvent, KeyboardEvent } from 'react';
import { isComposingKey, takeFocus } from '@/kit/keys';
import type { ImageEditApi } from '../editApi';
import { fontOf, fontSizeFor } from './annotations';
import styles from './drawing.module.css';
import { commitText, selectedText, type TextEntry } from './drawingHistory';

interface TextEntryFieldProps {
  api: ImageEditApi;
  entry: TextEntry;
  /**
   * Leaves the input the room to its right, but at least 40 pixels: at x 380 of 400 it may still
   * be 40 wide.
   */
  layerWidth: number;
}

/** A line of text is typed where it will stand, and as it will look. */
export function TextEntryField({ api, entry, layerWidth }: TextEntryFieldProps) {
  const { color, fontSize } = selectedText(api) ?? {
    color: api.currentColor,
    fontSize: fontSizeFor(api.currentWidth),
  };

  function handleKey(event: KeyboardEvent<HTMLInputElement>) {
    // Comes before the check for composing, so that no key typed here reaches the key handlers of
    // elements above.
    event.stopPropagation();
    // An Enter that confirms an input method's suggestion must not commit the text.
    if (isComposingKey(event)) return;
    const {
      key,
      currentTarget: { value, selectionStart, selectionEnd },
    } = event;
    const isAllSelected = value !== '' && selectionStart === 0 && selectionEnd === value.length;
    if (key === 'Enter') api.change(commitText);
    else if (key === 'Escape') api.change({ textEntry: null });
    else if ((key === 'Delete' || key === 'Backspace') && entry.index !== null && isAllSelected) {
      // On keydown the input still holds the old value, so the empty one is passed explicitly. A
      // new text, with index null, is merely emptied.
      api.change(drawing => commitText({ ...drawing, textEntry: { ...entry, value: '' } }));
    }
  }

  function handleBlur({ relatedTarget }: FocusEvent) {
    // Moving to the colour or size controls keeps the entry open, so that they can restyle it.
    if (!relatedTarget?.closest('[data-annotate-tools]')) api.change(commitText);
  }

  return (
    <input
      ref={takeFocus}
      aria-label="标注文字"
      className={styles.entry}
      style={{
        left: entry.x,
        top: entry.y,
        height: fontSize,
        maxWidth: Math.max(40, layerWidth - entry.x),
        color,
        font: fontOf(fontSize),
      }}
      value={entry.value}
      onChange={({ target }) => api.change({ textEntry: { ...entry, value: target.value } })}
      onKeyDown={handleKey}
      onBlur={handleBlur}
    />
  );
}
