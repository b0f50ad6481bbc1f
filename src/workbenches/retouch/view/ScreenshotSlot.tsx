import { Crop, X } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { Spinner } from '@/kit/status/Loading';
import styles from './composer.module.css';
import { preview } from './preview';

interface ScreenshotSlotProps {
  /** The address of the screenshot, if there is one. During a capture it may be a preview. */
  screenshot: string | undefined;
  isCapturing: boolean;
  onCapture(): void;
  onClear(): void;
}

/** The part of the canvas that the model gets. */
export function ScreenshotSlot({ screenshot, isCapturing, onCapture, onClear }: ScreenshotSlotProps) {
  if (isCapturing)
    return (
      <div className={styles.screenshot} role="status">
        {screenshot && (
          <img className="cx-contain" src={screenshot} alt="画布截图（处理中）" draggable={false} />
        )}
        <span className={styles.capturing}>
          <Spinner />
          正在截取…
        </span>
      </div>
    );
  if (!screenshot)
    return (
      <button type="button" aria-label="截图" className={styles.capture} onClick={onCapture}>
        <Crop size={18} aria-hidden />
        <strong>截图</strong>
        <span>框选要发给模型的画面</span>
      </button>
    );
  return (
    <div className={styles.screenshot}>
      <img
        className="cx-contain"
        src={screenshot}
        alt="画布截图"
        title="双击放大预览"
        draggable={false}
        onDoubleClick={() => preview(screenshot)}
      />
      <button type="button" className={styles.remove} aria-label="移除截图" onClick={onClear}>
        <X size={12} />
      </button>
      <Button size="sm" variant="secondary" iconLeft={<Crop />} onClick={onCapture}>
        重新截图
      </Button>
    </div>
  );
}
