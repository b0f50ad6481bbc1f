/*
 * Shows the chosen voice on a button that leads to the picker, and adds a second button to play or
 * stop its sample when the voice has a preview URL.
 */
import { Play, Square } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { VoiceOrb } from '../script/VoiceTiles';
import { useVoiceSample } from '../voices/useVoiceSample';
import styles from './engines.module.css';

interface VoiceButtonProps {
  voice: { id: string; name: string; avatar?: string; previewUrl?: string } | undefined;
  onPick(): void;
}

/** The voice that speaks, with its sample and the way to another one. */
export function VoiceButton({ voice, onPick }: VoiceButtonProps) {
  const preview = useVoiceSample(() => voice?.previewUrl);
  // The first test is needed when no voice is chosen and nothing plays: both ids are then
  // undefined, and comparing them alone would count as playing.
  const isPlaying = preview.playingId !== undefined && preview.playingId === voice?.id;
  return (
    <div className="cx-row cx-near">
      <button type="button" className={styles.voiceButton} onClick={onPick}>
        {voice && <VoiceOrb id={voice.id} avatar={voice.avatar} />}
        <span className="cx-cut">{voice?.name ?? '未选择音色'}</span>
        <span>更换</span>
      </button>
      {voice?.previewUrl && (
        <IconButton
          label={isPlaying ? '停止试听' : `试听${voice.name}`}
          onClick={() => preview.toggle(voice.id)}
        >
          {isPlaying ? <Square size={14} /> : <Play size={14} />}
        </IconButton>
      )}
    </div>
  );
}
