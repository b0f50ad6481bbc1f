/*
 * Lists the sounds the user has saved, narrowed by the search query, with a way to clear them all.
 * The outer component handles loading and errors, and mounts the inner one only once the saved
 * sounds have loaded.
 */
import { Heart } from 'lucide-react';
import { containsQuery } from '@/common/texts';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { EmptyState } from '@/kit/status/EmptyState';
import { ScrollArea } from '../../../ui/ScrollArea';
import shared from '../assets.module.css';
import { SoundRows } from './SoundRows';
import { useSavedSoundsStore } from './savedSoundsStore';
import styles from './sounds.module.css';
import { useSoundsStore } from './soundsStore';

function SavedSounds() {
  const { savedSounds, clearSavedSounds } = useSavedSoundsStore();
  // The query of the search list, which the sounds store has already trimmed, so the search bar
  // filters this tab as well.
  const query = useSoundsStore(state => state.search.query);
  const count = savedSounds.length;
  if (count === 0)
    return (
      <EmptyState
        size="sm"
        icon={<Heart />}
        title="暂无收藏音效"
        hint="点击任意音效上的心形图标即可收藏于此"
      />
    );

  // Clears the whole collection, not just the rows that match the query; that is why the message
  // gives the full count.
  async function clear() {
    const isConfirmed = await confirmDialog({
      title: '清空全部已收藏音效？',
      message: `此操作将永久删除收藏中的全部 ${count} 个音效，且无法撤销。`,
      confirmLabel: '清空全部音效',
    });
    if (isConfirmed) await clearSavedSounds();
  }

  const matches = savedSounds.filter(({ name }) => containsQuery([name], query));
  return (
    <>
      <div className={styles.summary}>
        <span>已收藏 {count} 个音效</span>
        <button type="button" className={shared.link} onClick={clear}>
          清空全部
        </button>
      </div>
      <SoundRows sounds={matches} />
      {matches.length === 0 && <p className={shared.notice}>收藏里没有匹配的音效</p>}
    </>
  );
}

export function SavedSoundsList() {
  // Error and list can show together: when a later change fails, the loaded flag stays true, so
  // the rows remain below the message. If the first load fails, the error takes the place of the
  // loading notice.
  const { isSavedSoundsLoaded, savedSoundsError } = useSavedSoundsStore();
  return (
    <ScrollArea className={shared.tabBody}>
      {savedSoundsError && <p className={styles.error}>错误：{savedSoundsError}</p>}
      {isSavedSoundsLoaded ? (
        <SavedSounds />
      ) : (
        !savedSoundsError && <p className={shared.notice}>正在加载已收藏音效…</p>
      )}
    </ScrollArea>
  );
}
