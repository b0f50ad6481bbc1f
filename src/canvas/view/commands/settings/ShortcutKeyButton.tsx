/*
 * Records a chord with window listeners that exist only while `isRecording` is true. A click
 * starts it, and the next complete key press is handed to `onCommit` and ends it. The chord itself
 * belongs to the parent, so the button shows a new one only when it comes back as a prop.
 */
import { X } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { isComposingKey } from '@/kit/keys';
import { chordOf, formatChord, isModifierCode, type ShortcutChord } from '../keys/chords';
import styles from './settings.module.css';

interface ShortcutKeyButtonProps {
  name: string;
  chord: ShortcutChord | undefined;
  editable: boolean;
  onCommit(chord: ShortcutChord): void;
  onClear(): void;
}

/**
 * Shows one chord of an action. Pressed, the button takes the next chord, and meanwhile keeps all keys from the page.
 */
export function ShortcutKeyButton({ name, chord, editable, onCommit, onClear }: ShortcutKeyButtonProps) {
  const [isRecording, setRecording] = useState(false);
  // As an effect event it sees the latest `onCommit`, so the listeners need not be attached anew
  // when the parent redraws.
  const record = useEffectEvent((event: KeyboardEvent) => {
    // Both calls come before the checks, so that keys ignored below are kept from the page as
    // well.
    event.preventDefault();
    event.stopImmediatePropagation();
    // The Enter that pressed this button may still be held down.
    if (event.repeat || !event.code || isModifierCode(event.code) || isComposingKey(event)) return;
    // Escape leaves the old chord in place, and therefore cannot be recorded, even with modifiers.
    if (event.code !== 'Escape') onCommit(chordOf(event));
    setRecording(false);
  });
  useEffect(() => {
    if (!isRecording) return;
    // One abort removes both listeners, when recording ends or the button goes away.
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true };
    window.addEventListener('keydown', event => record(event), options);
    window.addEventListener('mousedown', () => setRecording(false), options);
    return () => listening.abort();
  }, [isRecording]);

  const text = chord ? formatChord(chord) : '未设置';
  return (
    <span className={styles.slot}>
      <button
        type="button"
        className={styles.key}
        aria-label={name}
        aria-pressed={isRecording}
        data-empty={!chord || undefined}
        disabled={!editable}
        onClick={() => setRecording(true)}
      >
        {isRecording ? '按下新的组合键…' : text}
      </button>
      {editable && chord && !isRecording && (
        <button type="button" className={styles.clear} aria-label={`清除 ${name}`} onClick={onClear}>
          <X size={10} />
        </button>
      )}
    </span>
  );
}
