import { ProgressBar } from '@/kit/status/ProgressBar';
import { useEditor } from '../../core/hooks/useEditor';
import styles from './exportDialog.module.css';

export function ExportProgress() {
  const percent = useEditor(({ project }) => project.getExportState().progress * 100);
  return (
    <div className={`${styles.figures} ${styles.progress}`}>
      <span>{Math.round(percent)}%</span>
      <ProgressBar value={percent} />
      <span>100%</span>
    </div>
  );
}

export function DeliveryProgress() {
  return (
    <div className={`${styles.figures} ${styles.progress}`}>
      <span>正在保存成片…</span>
      <ProgressBar />
    </div>
  );
}
