/*
 * Draws the button that starts and stops one voice's sample, and the moving bars shown while it
 * plays. The button has no state of its own: it compares its voice with the shared `playingId`, so
 * starting another voice also resets this one.
 */
import { Play } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import type { VoicePreview } from './useVoicePreview';
import type { VoiceOption } from './voiceOptions';
import styles from './voices.module.css';

/** Marks the voice that plays. */
export function VoiceEqualizer({ height = 13 }: { height?: number }) {
  return (
    <span className={styles.equalizer} style={{ height }} aria-hidden>
      <i />
      <i />
      <i />
    </span>
  );
}

/** Plays a voice's sample. A voice without one has no button. */
export function PreviewButton({
  option,
  preview,
}: {
  option: VoiceOption;
  preview: VoicePreview | undefined;
}) {
  // The button needs both a preview and an address for this voice, so callers may pass `preview`
  // on unchecked.
  if (!preview?.urlOf(option.value)) return null;
  const isPlaying = preview.playingId === option.value;
  return (
    <IconButton
      size="sm"
      label={isPlaying ? '停止试听' : `试听 ${option.label}`}
      title={isPlaying ? '停止试听' : '试听'}
      active={isPlaying}
      onClick={() => preview.toggle(option.value)}
    >
      {isPlaying ? <VoiceEqualizer height={12} /> : <Play size={13} />}
    </IconButton>
  );
}
