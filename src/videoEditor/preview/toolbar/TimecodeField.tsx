import { type KeyboardEvent, useState } from 'react';
import { isComposingKey, takeFocus } from '@/kit/keys';
import type { FrameRate } from '../../model/frames';
import type { MediaTime } from '../../model/time';
import { formatTimecode, parseTimecode } from '../../model/timecode';
import styles from './toolbar.module.css';

interface TimecodeFieldProps {
  time: MediaTime;
  duration: MediaTime;
  fps: FrameRate;
  onTimeChange(change: { time: MediaTime }): void;
}

interface Edit {
  text: string;
  /** A field that is left as it was leaves the playhead alone, which may have run on. */
  isTyped: boolean;
  isInvalid: boolean;
  /** After an Enter that was refused, leaving the field no longer ends the edit. */
  wasEntered: boolean;
  /** The time at which the field was left with its refused text. */
  leftAt?: MediaTime;
}

export function TimecodeField({ time, duration, fps, onTimeChange }: TimecodeFieldProps) {
  const [edit, setEdit] = useState<Edit | null>(null);
  const shown = formatTimecode({ time, rate: fps });
  const start = () => setEdit({ text: shown, isTyped: false, isInvalid: false, wasEntered: false });
  // Or the text would stand in for the running time until somebody came back to it.
  if (edit?.leftAt !== undefined && edit.leftAt !== time) setEdit(null);

  if (!edit) {
    return (
      <button
        type="button"
        className={styles.timecode}
        title="点击编辑时间"
        onClick={start}
        onKeyDown={event => {
          if (event.key !== 'Enter' && event.key !== ' ') return;
          // Or the shortcuts would take the key.
          event.preventDefault();
          start();
        }}
      >
        {shown}
      </button>
    );
  }

  const commit = (wasEntered: boolean) => {
    // A Chinese input method types the wide colon.
    const entered = parseTimecode({ timeCode: edit.text.replaceAll('：', ':'), fps });
    if (entered === null) return setEdit({ ...edit, isInvalid: true, wasEntered });
    onTimeChange({ time: duration ? Math.min(entered, duration) : entered });
    setEdit(null);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposingKey(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    if (event.key === 'Enter') commit(true);
    else setEdit(null);
  };

  return (
    <input
      ref={takeFocus}
      className={styles.timecode}
      style={{ width: `${shown.length + 1}ch` }}
      aria-label="当前时间"
      aria-invalid={edit.isInvalid}
      spellCheck={false}
      placeholder={shown}
      value={edit.text}
      onChange={({ target }) => setEdit({ ...edit, text: target.value, isTyped: true, isInvalid: false })}
      onKeyDown={onKeyDown}
      onFocus={() => setEdit({ ...edit, leftAt: undefined })}
      onBlur={() => {
        if (!edit.isTyped) return setEdit(null);
        if (!edit.wasEntered) commit(false);
        setEdit(open => open && { ...open, leftAt: time });
      }}
    />
  );
}
