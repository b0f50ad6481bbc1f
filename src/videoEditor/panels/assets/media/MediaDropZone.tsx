/*
 * Shows the upload area of the media panel, with a second button for picking from the canvas. It
 * handles clicks alone and no drop events. During processing the upload button is disabled and
 * shows the progress, and the canvas button goes away.
 */
import { Upload } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { ProgressBar } from '@/kit/status/ProgressBar';
import styles from './media.module.css';

interface MediaDropZoneProps {
  /**
   * Hides the zone by its class and doesn't unmount it.
   */
  isVisible: boolean;
  isProcessing?: boolean;
  /** In percent. */
  progress?: number;
  /**
   * Without a handler the upload button is disabled.
   */
  onClick?: () => void;
  onPickFromCanvas: () => void;
}

export function MediaDropZone({
  isVisible,
  isProcessing = false,
  progress = 0,
  onClick,
  onPickFromCanvas,
}: MediaDropZoneProps) {
  return (
    <div className={isVisible ? styles.dropZone : styles.hidden}>
      <button
        type="button"
        className={styles.upload}
        disabled={isProcessing || !onClick}
        onClick={event => {
          // Keeps the click from also reaching handlers on the elements around the zone.
          event.stopPropagation();
          onClick?.();
        }}
      >
        <Upload size={24} strokeWidth={1.5} aria-hidden />
        {isProcessing ? `正在处理文件（${progress}%）` : '将视频、图片和音频文件拖放到此处'}
        {isProcessing && <ProgressBar size="sm" value={progress} className={styles.progress} />}
      </button>
      {!isProcessing && (
        <Button variant="secondary" size="sm" className={styles.fromCanvas} onClick={onPickFromCanvas}>
          从画布选择
        </Button>
      )}
    </div>
  );
}
