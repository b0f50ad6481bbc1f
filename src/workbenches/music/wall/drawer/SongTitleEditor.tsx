import { Check } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { limitedText } from '@/kit/controls/limitedText';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { useDraft } from '@/kit/drafts';
import { isComposingKey } from '@/kit/keys';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { longestTitle } from '../../model/labels';
import type { MusicWork } from '../../model/musicWork';
import { musicSongStore } from '../../model/songs';
import type { MusicWorkbenchActions } from '../../state/musicWorkbench';
import styles from './drawer.module.css';

export const songTitleDraft = (songId: string) => `song-title/${songId}`;

interface SongTitleEditorProps {
  song: Pick<MusicWork, 'id' | 'title'>;
  actions: Pick<MusicWorkbenchActions, 'endRename'>;
}

export function SongTitleEditor({ song, actions }: SongTitleEditorProps) {
  const [draft, setDraft, settle] = useDraft(songTitleDraft(song.id), song.title);
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, []);

  async function save() {
    const title = draft.trim();
    if (!title) return toast.warning('歌名不能为空');
    try {
      if (title !== song.title) await musicSongStore.patch(song.id, { title });
    } catch (error) {
      return toast.failure('保存失败', error);
    }
    settle();
    actions.endRename();
    toast.success('已修改歌名');
  }

  function saveByKey(event: KeyboardEvent) {
    if (event.key !== 'Enter' || isComposingKey(event)) return;
    event.preventDefault();
    void save();
  }

  return (
    <div className={`cx-row cx-near ${styles.titleEditor}`}>
      <TextField
        ref={field}
        aria-label="歌名"
        value={draft}
        onChange={setDraft}
        onKeyDown={saveByKey}
        {...limitedText(draft, longestTitle, setDraft)}
      />
      <Tooltip content="保存（Enter）">
        <IconButton label="保存" onClick={save}>
          <Check />
        </IconButton>
      </Tooltip>
    </div>
  );
}
