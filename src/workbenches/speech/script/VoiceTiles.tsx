import { Play, Plus, Square, X } from 'lucide-react';
import { avatarBackground, avatarLetter } from '@/console/model/voices/voiceOptions';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { useVoiceSample } from '../voices/useVoiceSample';
import styles from './script.module.css';

/** A voice that the script can cite. */
export interface ScriptEditorVoice {
  id: string;
  name: string;
  avatar?: string;
  previewUrl?: string;
}

/** The voice's face, or a colour of its own, with the first letter of its name where that is given. */
export function VoiceOrb({ id, avatar, name }: Omit<ScriptEditorVoice, 'name'> & { name?: string }) {
  const sign = name === undefined ? <span className={styles.wave} /> : avatarLetter(name);
  return (
    <span className={styles.orb} style={{ background: avatarBackground(id) }} aria-hidden>
      {avatar ? <img src={avatar} alt="" loading="lazy" /> : sign}
    </span>
  );
}

interface VoiceTilesProps {
  voices: readonly ScriptEditorVoice[];
  /** The one that speaks. */
  activeVoiceId?: string;
  disabled: boolean;
  onActivate?(voiceId: string): void;
  onRemoveVoice?(voiceId: string): void;
  onOpenVoicePicker?(): void;
}

/** The picked voices above a script, and the way to more. */
export function VoiceTiles({
  voices,
  activeVoiceId,
  disabled,
  onActivate,
  onRemoveVoice,
  onOpenVoicePicker,
}: VoiceTilesProps) {
  const preview = useVoiceSample(voiceId => voices.find(({ id }) => id === voiceId)?.previewUrl);
  if (voices.length === 0 && !onOpenVoicePicker) return null;
  return (
    <div className={styles.voices}>
      {voices.map(({ id, name, avatar, previewUrl }) => {
        const isActive = id === activeVoiceId;
        const isPlaying = preview.playingId === id;
        const word = isPlaying ? '停止' : '试听';
        return (
          <span key={id} className={styles.tile} data-active={isActive || undefined}>
            <button
              type="button"
              className={styles.voice}
              title={isActive ? `${name}（当前合成音色）` : name}
              aria-pressed={isActive}
              disabled={disabled}
              onClick={() => onActivate?.(id)}
            >
              <VoiceOrb id={id} avatar={avatar} />
              <span className="cx-cut">{name}</span>
            </button>
            {previewUrl && (
              <IconButton size="sm" label={`${word}${name}`} title={word} onClick={() => preview.toggle(id)}>
                {isPlaying ? <Square size={12} /> : <Play size={12} />}
              </IconButton>
            )}
            {onRemoveVoice && (
              <IconButton
                size="sm"
                label={`删除${name}`}
                title="删除音色"
                disabled={disabled}
                onClick={() => onRemoveVoice(id)}
              >
                <X size={12} />
              </IconButton>
            )}
          </span>
        );
      })}
      {onOpenVoicePicker && (
        <Button variant="ghost" size="sm" disabled={disabled} iconLeft={<Plus />} onClick={onOpenVoicePicker}>
          添加参考音色
        </Button>
      )}
    </div>
  );
}
