import { Fragment, useEffect, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import type { EditorAction } from '../../../actions/editorActions';
import { useKeybindingsStore } from '../../../actions/keybindingsStore';
import { recordKey } from './recordKey';
import { listShortcuts, SHORTCUT_CATEGORY_LABELS, SHORTCUT_SCHEMES, type Shortcut } from './shortcutList';
import styles from './shortcuts.module.css';

interface ShortcutActionRowProps {
  shortcut: Shortcut;
  isRecording: boolean;
  onStartRecording: () => void;
}

function ShortcutActionRow({
  shortcut: { description, keys },
  isRecording,
  onStartRecording,
}: ShortcutActionRowProps) {
  return (
    <li aria-label={description} className={styles.row}>
      <span className={styles.description}>{description}</span>
      {isRecording && <span className={styles.prompt}>请按下新的按键…</span>}
      <button
        type="button"
        aria-pressed={isRecording}
        className={styles.keys}
        data-shortcut-keys
        onClick={onStartRecording}
      >
        {keys.length === 0 && <kbd data-unbound>未绑定</kbd>}
        {keys.map((key, index) => (
          <Fragment key={key}>
            {index > 0 && <span>或</span>}
            {key.split('+').map(part => (
              <kbd key={part}>{part}</kbd>
            ))}
          </Fragment>
        ))}
      </button>
    </li>
  );
}

function ShortcutList() {
  const shortcuts = listShortcuts(useKeybindingsStore(state => state.keybindings));
  const [recording, setRecording] = useState<EditorAction | null>(null);
  useEffect(() => (recording ? recordKey(recording, () => setRecording(null)) : undefined), [recording]);
  const categories = [...new Set(shortcuts.map(({ category }) => category))];
  return (
    <div className={styles.list}>
      {categories.map(category => (
        <section key={category}>
          <h3>{SHORTCUT_CATEGORY_LABELS[category] ?? category}</h3>
          <ul>
            {shortcuts
              .filter(shortcut => shortcut.category === category)
              .map(shortcut => (
                <ShortcutActionRow
                  key={shortcut.action}
                  shortcut={shortcut}
                  isRecording={shortcut.action === recording}
                  onStartRecording={() => setRecording(shortcut.action)}
                />
              ))}
          </ul>
        </section>
      ))}
    </div>
  );
}

export function KeyboardShortcutsDialog({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const { resetToDefaults, importKeybindings } = useKeybindingsStore.getState();
  return (
    <Modal
      open={isOpen}
      onClose={onClose}
      title="快捷键"
      width={560}
      scrimClosable
      classNames={{ panel: styles.dialog, body: styles.body }}
      footer={
        <Button variant="danger" onClick={resetToDefaults}>
          恢复默认
        </Button>
      }
    >
      <div className={styles.schemes}>
        方案
        {SHORTCUT_SCHEMES.map(({ id, label, bindings }) => (
          <Button
            key={id}
            variant="secondary"
            size="sm"
            onClick={() => (id === 'default' ? resetToDefaults() : importKeybindings(bindings))}
          >
            {label}
          </Button>
        ))}
      </div>
      <ShortcutList />
    </Modal>
  );
}
