import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { ProgressBar } from '@/kit/status/ProgressBar';
import styles from './reverse.module.css';
import { useReverseJob } from './reverseClip';

export function ReverseProgressDialog() {
  const cancel = () => useReverseJob.getState().job?.cancel();
  const percent = useReverseJob(({ job }) => job && Math.round(job.progress * 100));
  if (percent === null) return null;
  return (
    <Modal
      open
      onClose={cancel}
      title="片段倒放中…"
      width={320}
      scrimClosable
      footer={
        <Button variant="secondary" size="sm" onClick={cancel}>
          取消
        </Button>
      }
    >
      <p className={styles.percent}>{percent}%</p>
      <ProgressBar value={percent} />
    </Modal>
  );
}
