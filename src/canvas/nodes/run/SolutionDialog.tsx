import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { zLayers } from '@/kit/zLayers';
import styles from './errorOverlay.module.css';

interface SolutionDialogProps {
  text: string;
  onClose(): void;
  zIndex?: number;
}

export function SolutionDialog({ text, onClose, zIndex = zLayers.SUB_MODAL }: SolutionDialogProps) {
  const footer = (
    <Button variant="secondary" onClick={onClose}>
      关闭
    </Button>
  );
  return (
    <Modal open scrimClosable title="解决方案" width={440} zIndex={zIndex} onClose={onClose} footer={footer}>
      <p className={styles.solution}>{text}</p>
    </Modal>
  );
}
