import { Pencil, Play, Square, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { containsQuery } from '@/common/texts';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SearchInput } from '@/kit/controls/SearchInput';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { EmptyState } from '@/kit/status/EmptyState';
import type { MadeQwenVoice } from '@/models/speech/qwenTts';
import type { VoiceRole } from '@/storage/database/schema';
import shared from '../../engines/engines.module.css';
import { SpeechErrorPanel } from '../../failure/SpeechErrorPanel';
import type { useMadeVoices } from '../madeVoices';
import { nameVoice } from '../names';
import { useVoiceSample } from '../useVoiceSample';
import { VoiceListHead } from '../VoiceListHead';
import styles from '../voicePages.module.css';

interface ClonedVoiceListProps extends Omit<ReturnType<typeof useMadeVoices>, 'apiKey'> {
  active: boolean;
  selectedVoice: string | undefined;
  /** An empty id: the selected voice was deleted. */
  onVoiceSelect(voiceId: string): void;
  onVoiceDeleted(voiceId: string): void;
}

/** The voices that were cloned with the user's key. */
export function ClonedVoiceList(props: ClonedVoiceListProps) {
  const { voices, roles, isLoading, failure, load, remove, active, selectedVoice, onVoiceSelect } = props;
  const [keyword, setKeyword] = useState('');
  const sampleOf = (voiceId: string) => roles.get(voiceId)?.referenceAudioUrl;
  const preview = useVoiceSample(sampleOf, active);
  const shown = voices.filter(({ voice }) => containsQuery([voice], keyword));

  function play(voiceId: string) {
    if (sampleOf(voiceId)) preview.toggle(voiceId);
    else toast.warning('该音色没有保存参考音频');
  }
  async function removeVoice(voiceId: string) {
    if (!(await remove(voiceId))) return;
    props.onVoiceDeleted(voiceId);
    if (voiceId === selectedVoice) onVoiceSelect('');
  }
  return (
    <section aria-label="已复刻的音色">
      <VoiceListHead title="已复刻的音色" isLoading={isLoading} onRefresh={load}>
        <div className={styles.listSearch}>
          <SearchInput size="sm" value={keyword} onChange={setKeyword} placeholder="搜索音色 ID" />
        </div>
      </VoiceListHead>
      <SpeechErrorPanel failure={failure} onRetry={load} />
      {shown.length === 0 && !isLoading && !failure && (
        <EmptyState size="sm" title={voices.length > 0 ? '没有匹配的音色' : '还没有复刻过音色'} />
      )}
      <div className={styles.cards}>
        {shown.map(voice => (
          <ClonedVoiceCard
            key={voice.voice}
            voice={voice}
            role={roles.get(voice.voice)}
            isSelected={voice.voice === selectedVoice}
            isPlaying={voice.voice === preview.playingId}
            onSelect={() => onVoiceSelect(voice.voice)}
            onPlay={() => play(voice.voice)}
            onNamed={load}
            onDelete={() => removeVoice(voice.voice)}
          />
        ))}
      </div>
    </section>
  );
}

function RoleNameEditor({
  voiceId,
  name,
  onDone,
}: {
  voiceId: string;
  name: string;
  onDone(isNamed: boolean): void;
}) {
  const [text, setText] = useState(name);
  // The store that is written logs a failure; the text stays for another try.
  const save = () =>
    nameVoice(voiceId, text).then(
      () => onDone(true),
      () => {},
    );
  return (
    <form
      className="cx-row"
      onSubmit={event => {
        event.preventDefault();
        void save();
      }}
    >
      <TextField autoFocus value={text} onChange={setText} placeholder="输入角色名..." />
      <Button size="sm" type="submit">
        保存
      </Button>
      <Button size="sm" variant="ghost" onClick={() => onDone(false)}>
        取消
      </Button>
    </form>
  );
}

interface ClonedVoiceCardProps {
  voice: MadeQwenVoice;
  role: VoiceRole | undefined;
  isSelected: boolean;
  isPlaying: boolean;
  onSelect(): void;
  onPlay(): void;
  onNamed(): void;
  onDelete(): void;
}

function ClonedVoiceCard({
  voice: { voice, gmt_create, target_model },
  role,
  ...props
}: ClonedVoiceCardProps) {
  const { isSelected, isPlaying, onSelect, onPlay, onNamed, onDelete } = props;
  const [isEditing, setEditing] = useState(false);
  function endEditing(isNamed: boolean) {
    setEditing(false);
    if (isNamed) onNamed();
  }
  return (
    <div className={`cx-frame cx-choice ${styles.card}`} data-selected={isSelected}>
      {isEditing ? (
        <RoleNameEditor voiceId={voice} name={role?.roleName ?? ''} onDone={endEditing} />
      ) : (
        <button type="button" className={styles.choose} aria-pressed={isSelected} onClick={onSelect}>
          {role?.roleName || voice}
        </button>
      )}
      {role?.roleName && (
        <span className={`cx-cut cx-note ${styles.id}`} title={voice}>
          {voice}
        </span>
      )}
      <span className="cx-cut cx-note">{gmt_create}</span>
      <div className="cx-row cx-wrap">
        <span className="cx-cut cx-note">{target_model}</span>
        <span className={shared.end} />
        {role?.referenceAudioUrl && (
          <IconButton
            size="sm"
            label={isPlaying ? '停止播放' : '试听原音频（不收费）'}
            title={isPlaying ? '停止播放' : '试听原音频（不收费）'}
            active={isPlaying}
            onClick={onPlay}
          >
            {isPlaying ? <Square /> : <Play />}
          </IconButton>
        )}
        {!isEditing && (
          <IconButton size="sm" label="编辑角色名" title="编辑角色名" onClick={() => setEditing(true)}>
            <Pencil />
          </IconButton>
        )}
        <IconButton size="sm" label="删除" title="删除" onClick={onDelete}>
          <Trash2 />
        </IconButton>
      </div>
    </div>
  );
}
