import { ArrowLeft, Check, Copy, RotateCcw } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { useFlash } from '@/kit/useFlash';
import { toast } from '../../ui/toast';
import styles from './exportDialog.module.css';

interface ExportErrorPanelProps {
  error: string;
  onRetry: () => void;
  /** Returns to the choices as they were: many errors ask for another cover or format. */
  onBack: () => void;
  closeButton: ReactNode;
}

export function ExportErrorPanel({ error, onRetry, onBack, closeButton }: ExportErrorPanelProps) {
  const [isCopied, flashCopied] = useFlash(1000);
  const copy = () =>
    navigator.clipboard.writeText(error).then(flashCopied, () => toast.error('复制失败，请手动复制'));
  return (
    <>
      <header className={styles.header}>
        <h2 className={styles.failed}>导出失败</h2>
        <IconButton size="sm" label="返回导出设置" onClick={onBack}>
          <ArrowLeft />
        </IconButton>
        {closeButton}
      </header>
      <div className={styles.block}>
        <p role="alert" className={styles.copyable}>
          {error}
        </p>
        <div className={styles.buttons}>
          <Button variant="secondary" iconLeft={isCopied ? <Check /> : <Copy />} onClick={copy}>
            复制
          </Button>
          <Button variant="secondary" iconLeft={<RotateCcw />} onClick={onRetry}>
            重试
          </Button>
        </div>
      </div>
    </>
  );
}
