import { AudioLines, Check, Pause, Play, Star } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import styles from './picker.module.css';
import type { PickerVoice } from './pickerVoices';

const genderSigns = { male: '♂', female: '♀', neutral: undefined };

interface PresetVoiceCardProps {
  voice: PickerVoice;
  isSelected: boolean;
  isPlaying: boolean;
  isFavorite: boolean;
  resolvePreviewUrl(voiceId: string): string | undefined;
  onUse(): void;
  onPreview(): void;
  onToggleFavorite(): void;
}

export function PresetVoiceCard({
  voice,
  isSelected,
  isPlaying,
  isFavorite,
  ...actions
}: PresetVoiceCardProps) {
  const { id, name, trait, gender, avatar } = voice;
  const [failed, setFailed] = useState<string>();
  const facts = [genderSigns[gender], trait].filter(Boolean).join(' ');
  const previewTitle = isPlaying ? '暂停' : '试听（官方样音，不扣费）';
  const starTitle = isFavorite ? '取消收藏' : '添加收藏';
  return (
    <div className={styles.card} data-selected={isSelected}>
      {avatar && avatar !== failed ? (
        <img className={styles.avatar} src={avatar} alt="" loading="lazy" onError={() => setFailed(avatar)} />
      ) : (
        <span className={styles.avatar} aria-hidden>
          <AudioLines size={18} />
        </span>
      )}
      <button type="button" className={styles.choose} aria-pressed={isSelected} onClick={actions.onUse}>
        <strong>{name}</strong>
        <small title={facts}>{facts}</small>
      </button>
      {actions.resolvePreviewUrl(id) && (
        <IconButton
          size="sm"
          label={previewTitle}
          title={previewTitle}
          active={isPlaying}
          onClick={actions.onPreview}
        >
          {isPlaying ? <Pause /> : <Play />}
        </IconButton>
      )}
      <IconButton
        size="sm"
        label={starTitle}
        title={starTitle}
        active={isFavorite}
        onClick={actions.onToggleFavorite}
      >
        <Star fill={isFavorite ? 'currentColor' : 'none'} />
      </IconButton>
      <Button
        size="sm"
        variant={isSelected ? 'secondary' : 'primary'}
        iconLeft={isSelected && <Check size={12} />}
        onClick={actions.onUse}
      >
        {isSelected ? '已用' : '使用'}
      </Button>
    </div>
  );
}
