import { Copy, X } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { withoutPromptMarks } from '../conversation/messageText';
import { ChatMarkdown } from './markdown/ChatMarkdown';
import styles from './zoom.module.css';

interface ZoomReadingPanelProps {
  open: boolean;
  content: string;
  onClose(): void;
}

/** Shows one answer with more room. The text stays while the panel slides away. */
export function ZoomReadingPanel({ open, content, onClose }: ZoomReadingPanelProps) {
  const [shown, setShown] = useState(content);
  if (open && shown !== content) setShown(content);
  return (
    <aside className={styles.panel} data-open={open} aria-label="放大阅读" aria-hidden={!open} inert={!open}>
      <div className={styles.inside}>
        <header>
          <h2>放大阅读</h2>
          <IconButton
            label="复制全文"
            title="复制全文"
            onClick={() => void copyWithToast(withoutPromptMarks(shown), '已复制全文')}
          >
            <Copy size={14} />
          </IconButton>
          <IconButton label="收起放大阅读" title="收起（Esc）" onClick={onClose}>
            <X size={16} />
          </IconButton>
        </header>
        <div className={styles.body}>
          <ChatMarkdown content={shown} />
        </div>
      </div>
    </aside>
  );
}
