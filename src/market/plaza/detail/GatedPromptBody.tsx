import { Lock } from 'lucide-react';
import { Banner } from '@/kit/status/Banner';
import type { MktGatedContent } from '../../requests/content';
import styles from './detail.module.css';
import type { ListingShape } from './slots';

interface GatedPromptBodyProps {
  promptText?: string;
  shape: ListingShape;
  full: MktGatedContent | null;
  fullError: string | null;
  retryFull(): void;
  /** The viewer made the work. */
  selfPreview?: boolean;
}

export function GatedPromptBody(props: GatedPromptBodyProps) {
  const { promptText, shape, full, fullError, retryFull, selfPreview } = props;
  if (shape !== 'free' && shape !== 'owned') {
    return (
      <div className={styles.locked}>
        <Lock />
        {selfPreview
          ? '你的作品 · 完整正文只在成交后向买家下发，此处不展示'
          : '成交后解锁 · 完整提示词正文与参考附件将由服务端下发'}
      </div>
    );
  }
  if (promptText) return <p className={styles.prompt}>{promptText}</p>;
  if (fullError)
    return (
      <Banner variant="err" onRetry={retryFull}>
        内容获取失败：{fullError}
      </Banner>
    );
  return <p className="cx-note">{full ? '该作品没有提示词正文' : '内容获取中…'}</p>;
}
