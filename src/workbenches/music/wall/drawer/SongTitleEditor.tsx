import { Check } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { firstCharacters } from '@/common/characters';
import { errorMessage } from '@/common/errors';
import { IconButton } from '@/kit/controls/IconButton';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey } from '@/kit/keys';
import { Tooltip } from '@/kit/overlays/Tooltip';
import type { MusicWork } from '../../model/musicWork';
import { musicSongStore } from '../../model/songs';
import type { MusicWorkbenchActions } from '../../state/records';
import styles from './drawer.module.css';

const longestTitle = 40;

interface SongTitleEditorProps {
  song: Pick<MusicWork, 'id' | 'title'>;
  actions: Pick<MusicWorkbenchActions, 'endRename'>;
}

export function SongTitleEditor({ song, actions }: SongTitleEditorProps) {
  const [draft, setDraft] = useState(song.title);
  const field = useRef<HTMLInputElement>(null);
  const isComposing = useRef(false);
  useEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, []);
  // What is being composed may be longer than what comes of it.
  const change = (text: string) => setDraft(isComposing.current ? text : firstCharacters(text, longestTitle));

  async function save() {
    const title = draft.trim();
    if (!title) return toast.warning('歌名不能为空');
    try {
      if (title !== song.title) await musicSongStore.patch(song.id, { title });
    } catch (error) {
      return toast.error(`保存失败：${errorMessage(error)}`);
    }
    actions.endRename();
    toast.success('已修改歌名');
  }

  function saveByKey(event: KeyboardEvent) {
    if (event.key !== 'Enter' || isComposingKey(event)) return;
    event.preventDefault();
    void save();
  }

  return (
    <div className={styles.titleEditor}>
      <TextField
        ref={field}
        aria-label="歌名"
        value={draft}
        onChange={change}
        onKeyDown={saveByKey}
        onCompositionStart={() => {
          isComposing.current = true;
        }}
        onCompositionEnd={({ currentTarget }) => {
          isComposing.current = false;
          change(currentTarget.value);
        }}
      />
      <Tooltip content="保存（Enter）">
        <IconButton label="保存" onClick={save}>
          <Check />
        </IconButton>
      </Tooltip>
    </div>
  );
}
