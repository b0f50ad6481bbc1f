import { Copy } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { Tooltip } from '@/kit/overlays/Tooltip';
import styles from './drawer.module.css';

interface DetailSectionProps {
  title: string;
  /** The text for the copy button, and the notice when it is copied. */
  copy?: { text: string; done: string };
  children: ReactNode;
}

export function DetailSection({ title, copy, children }: DetailSectionProps) {
  return (
    <section className={styles.section}>
      <h5>
        {title}
        {copy && (
          <Tooltip content="复制">
            <IconButton
              size="sm"
              label={`复制${title}`}
              onClick={() => void copyWithToast(copy.text, copy.done)}
            >
              <Copy />
            </IconButton>
          </Tooltip>
        )}
      </h5>
      {children}
    </section>
  );
}

/** The words that the song was ordered with; nothing when they were left empty. */
export function PromptSection({ prompt }: { prompt: string }) {
  if (!prompt.trim()) return null;
  return (
    <DetailSection title="灵感描述" copy={{ text: prompt, done: '已复制灵感描述' }}>
      <p className={styles.text}>{prompt}</p>
    </DetailSection>
  );
}
