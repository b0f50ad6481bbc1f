/*
 * Lays out the shortcut rows by column and group, with the mouse rows as a last section. The modal
 * keeps the refusal messages of all rows, while the chords themselves live in
 * `shortcutKeymapStore`. Each row reports its own refusals upward, and a full reset clears keys
 * and messages together.
 */
import { useEffect, useState } from 'react';
import { onWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Modal } from '@/kit/overlays/Modal';
import { useFlash } from '@/kit/useFlash';
import { zLayers } from '@/kit/zLayers';
import { type ShortcutActionId, shortcutActionIds, shortcutActions, shortcutColumns } from '../keys/actions';
import { shortcutKeymapStore, useKeymap } from '../keys/keymap';
import { MouseRows } from './MouseRows';
import { ShortcutRow } from './ShortcutRow';
import styles from './settings.module.css';

/** Opens at `orvex_show_shortcuts`. */
export function ShortcutSettingsModal() {
  const [isOpen, setOpen] = useState(false);
  // Closing the modal only flips `isOpen`, so a message stays until its action reports again or
  // everything is reset.
  const [conflicts, setConflicts] = useState<Partial<Record<ShortcutActionId, string>>>({});
  const [wasReset, noteReset] = useFlash(2500);
  // The keymap holds entries only for changed actions, so an empty one means there is nothing to
  // reset.
  const isCustomised = Object.keys(useKeymap()).length > 0;
  // The effect returns what `onWindowEvent` answers, which stops the listening on unmount.
  useEffect(() => onWindowEvent('orvex_show_shortcuts', () => setOpen(true)), []);

  async function resetAll() {
    const isConfirmed = await confirmDialog({
      title: '恢复全部默认快捷键',
      message: '将清除你自定义的全部键位，恢复到默认设置。此操作不可撤销。',
      confirmLabel: '恢复默认',
      zIndex: zLayers.SUB_SCRIM,
    });
    if (!isConfirmed) return;
    shortcutKeymapStore.resetAll();
    // The messages speak of attempts against the old keys, so they go with them.
    setConflicts({});
    noteReset();
  }

  const footer = (
    <>
      <span role="status" className={styles.footNote}>
        {wasReset ? '已恢复默认' : '点击键位，再按下新的组合键即可修改'}
      </span>
      <Button
        variant="secondary"
        disabled={!isCustomised}
        title={isCustomised ? undefined : '当前没有自定义键位'}
        onClick={resetAll}
      >
        全部恢复默认
      </Button>
    </>
  );
  // An action appears where its `group` equals a name in `shortcutColumns`; one whose group is not
  // listed there gets no row. A column takes its first group as its React key, so no two columns
  // may begin with the same group.
  return (
    <Modal
      open={isOpen}
      onClose={() => setOpen(false)}
      title="快捷键"
      width={1040}
      scrimClosable
      footer={footer}
    >
      <div className={styles.columns}>
        {shortcutColumns.map(groups => (
          <div key={groups[0]}>
            {groups.map(group => (
              <section key={group} className={styles.group}>
                <h3>{group}</h3>
                {shortcutActionIds
                  .filter(action => shortcutActions[action].group === group)
                  .map(action => (
                    <ShortcutRow
                      key={action}
                      action={action}
                      conflict={conflicts[action]}
                      onConflict={conflict => setConflicts({ ...conflicts, [action]: conflict })}
                    />
                  ))}
              </section>
            ))}
          </div>
        ))}
        <section className={styles.group}>
          <h3>鼠标</h3>
          <MouseRows />
        </section>
      </div>
    </Modal>
  );
}
