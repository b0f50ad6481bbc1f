import { AudioLines, Copy, Play, Square, Star, WandSparkles } from 'lucide-react';
import { useState } from 'react';
import type { LibraryVoice } from '@/console/model/voices/records';
import { avatarBackground, avatarLetter, GENDER_LABELS } from '@/console/model/voices/voiceOptions';
import { IconButton } from '@/kit/controls/IconButton';
import { hasSpeechPage } from '../../shell/pages';
import styles from './library.module.css';
import { isOwnVoice, MY_VOICE_SCENE } from './ownVoices';

export interface VoiceCardProps {
  voice: LibraryVoice;
  favorite: boolean;
  playing: boolean;
  onToggleFavorite(voiceId: string): void;
  onPreview(voice: LibraryVoice): void;
  onCopyId(voiceId: string): void;
  /** Opens the user's own clone on the page where it was made. */
  onOpenClone(voiceId: string): void;
  onUseVoice(voiceId: string): void;
  showTags?: boolean;
  maxTags?: number;
  /** Whether the tags stand beside the name instead of below it. */
  tagsInline?: boolean;
  showGender?: boolean;
}

export function VoiceCard({
  voice,
  favorite,
  playing,
  showTags = false,
  maxTags = 3,
  tagsInline = false,
  showGender = false,
  ...actions
}: VoiceCardProps) {
  const { id, name, trait, scenes, gender, provider, previewUrl } = voice;
  const tags = showTags && <Tags names={scenes.filter(scene => scene !== MY_VOICE_SCENE)} max={maxTags} />;
  const isClone = isOwnVoice(voice) && provider === 'qwen' && hasSpeechPage('voice-clone');
  return (
    <article className={`cx-frame ${styles.card}`} aria-label={name}>
      <Avatar voice={voice} playing={playing} onPreview={actions.onPreview} />
      <div className="cx-grow">
        <div className={styles.titleLine}>
          <strong className="cx-cut" title={name}>
            {name}
          </strong>
          {favorite && <Star size={12} className={styles.star} aria-hidden />}
          {showGender && <small>{GENDER_LABELS[gender]}</small>}
          {tagsInline && tags}
        </div>
        {trait && (
          <p className="cx-cut cx-note" title={trait}>
            {trait}
          </p>
        )}
        {!tagsInline && tags}
      </div>
      <div className={styles.tools}>
        {isClone && (
          <IconButton
            size="sm"
            label="去使用"
            title="去使用（跳到声音复刻页）"
            onClick={() => actions.onOpenClone(id)}
          >
            <WandSparkles />
          </IconButton>
        )}
        {previewUrl && (
          <IconButton
            size="sm"
            label={playing ? '停止' : '试听'}
            title={playing ? '停止' : '试听'}
            active={playing}
            onClick={() => actions.onPreview(voice)}
          >
            {playing ? <Square /> : <Play />}
          </IconButton>
        )}
        <IconButton
          size="sm"
          label={favorite ? '取消收藏' : '收藏'}
          title={favorite ? '取消收藏' : '收藏'}
          active={favorite}
          onClick={() => actions.onToggleFavorite(id)}
        >
          <Star fill={favorite ? 'currentColor' : 'none'} />
        </IconButton>
        <IconButton size="sm" label="复制音色 ID" title="复制音色 ID" onClick={() => actions.onCopyId(id)}>
          <Copy />
        </IconButton>
        {hasSpeechPage('speech') && (
          <IconButton
            size="sm"
            label="使用音色去语音合成"
            title="使用音色去语音合成"
            onClick={() => actions.onUseVoice(id)}
          >
            <AudioLines />
          </IconButton>
        )}
      </div>
    </article>
  );
}

function Avatar({ voice, playing, onPreview }: Pick<VoiceCardProps, 'voice' | 'playing' | 'onPreview'>) {
  const [failed, setFailed] = useState<string>();
  const { id, name, avatar, previewUrl } = voice;
  const face =
    avatar && avatar !== failed ? (
      <img src={avatar} alt="" loading="lazy" onError={() => setFailed(avatar)} />
    ) : (
      avatarLetter(name)
    );
  const style = { background: avatarBackground(id) };
  if (!previewUrl) {
    return (
      <span className={styles.avatar} style={style} aria-hidden>
        {face}
      </span>
    );
  }
  // The tool of that name does the same for the keyboard.
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-hidden
      className={styles.avatar}
      style={style}
      data-playing={playing}
      onClick={() => onPreview(voice)}
    >
      {face}
      <span className={styles.sign}>{playing ? <Square size={14} /> : <Play size={14} />}</span>
    </button>
  );
}

function Tags({ names, max }: { names: readonly string[]; max: number }) {
  const rest = names.length - max;
  return (
    <span className={styles.tags}>
      {names.slice(0, max).map(name => (
        <span key={name}>{name}</span>
      ))}
      {rest > 0 && <span title={names.join('、')}>+{rest}</span>}
    </span>
  );
}
