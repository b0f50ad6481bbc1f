/*
 * Draws one action with its two chord slots and passes each change to `shortcutKeymapStore`. What
 * the store answers to a binding or a reset goes to the parent through `onConflict`, and comes
 * back as the `conflict` to show. An undefined answer takes the message away.
 */
import { Lock } from 'lucide-react';
import { type ShortcutActionId, shortcutActions } from '../keys/actions';
import { shortcutKeymapStore, useKeymap } from '../keys/keymap';
import { ShortcutKeyButton } from './ShortcutKeyButton';
import styles from './settings.module.css';

interface ShortcutRowProps {
  action: ShortcutActionId;
  /** Why the last change was refused. */
  conflict: string | undefined;
  onConflict(conflict: string | undefined): void;
}

export function ShortcutRow({ action, conflict, onConflict }: ShortcutRowProps) {
  const { label, note, editable } = shortcutActions[action];
  // Tests for the key alone, so an entry counts as customised whatever it holds.
  const isCustomised = action in useKeymap();
  // Index 0 is the main chord and 1 the spare. An index without a chord gives undefined, which the
  // button shows as not set.
  const slot = (index: number, name: string) => (
    <ShortcutKeyButton
      name={`${label} 的${name}`}
      chord={shortcutKeymapStore.chordsOf(action)[index]}
      editable={editable}
      onCommit={chord => onConflict(shortcutKeymapStore.bind(action, index, chord))}
      onClear={() => {
        shortcutKeymapStore.clear(action, index);
        // Clearing yields no refusal, so a message from an earlier attempt is dropped.
        onConflict(undefined);
      }}
    />
  );
  return (
    <div className={styles.row}>
      <span className={styles.label}>{label}</span>
      <span className={styles.keys}>
        {!editable && <Lock size={12} aria-label="固定键位" />}
        {slot(0, '主键')}
        {editable && <>或{slot(1, '备用键')}</>}
      </span>
      {note && <small>{note}</small>}
      {conflict && (
        <small role="alert" className={styles.conflict}>
          {conflict}
        </small>
      )}
      {isCustomised && (
        <button
          type="button"
          className={styles.reset}
          aria-label={`恢复 ${label} 的默认快捷键`}
          onClick={() => onConflict(shortcutKeymapStore.reset(action))}
        >
          恢复默认
        </button>
      )}
    </div>
  );
}
