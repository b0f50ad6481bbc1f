import { ProgressBar } from '@/kit/status/ProgressBar';
import { zLayers } from '@/kit/zLayers';
import styles from './update.module.css';

interface UpdatePillProps {
  isReady: boolean;
  percent: number;
  onClick(): void;
}

export function UpdatePill({ isReady, percent, onClick }: UpdatePillProps) {
  return (
    <button
      type="button"
      className={`cx-panel ${styles.pill}`}
      style={{ zIndex: zLayers.POPOVER }}
      onClick={onClick}
    >
      {isReady ? '新版本就绪 · 点击重启更新' : '新版本后台下载中'}
      <ProgressBar size="sm" value={percent} />
    </button>
  );
}
