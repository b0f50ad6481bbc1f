import { Upload } from 'lucide-react';
import { ProgressBar } from '@/kit/status/ProgressBar';
import styles from './media.module.css';

interface MediaDropZoneProps {
  isVisible: boolean;
  isProcessing?: boolean;
  /** In percent. */
  progress?: number;
  onClick?: () => void;
}

export function MediaDropZone({
  isVisible,
  isProcessing = false,
  progress = 0,
  onClick,
}: MediaDropZoneProps) {
  return (
    <button
      type="button"
      className={isVisible ? styles.dropZone : styles.hidden}
      disabled={isProcessing || !onClick}
      onClick={event => {
        event.stopPropagation();
        onClick?.();
      }}
    >
      <Upload size={24} strokeWidth={1.5} aria-hidden />
      {isProcessing ? `正在处理文件（${progress}%）` : '将视频、图片和音频文件拖放到此处'}
      {!isProcessing && <small>画布上的素材，点上方「导入」，选「从画布」</small>}
      {isProcessing && <ProgressBar size="sm" value={progress} className={styles.progress} />}
    </button>
  );
}
