import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { ChatMarkdown } from '../markdown/ChatMarkdown';
import styles from './pieces.module.css';

interface ThinkBlockProps {
  reasoning: string;
  /** Whether the reply is being written. The block stays open until then. */
  isRunning: boolean;
  /** Whether the reasoning itself is still growing. */
  isWriting: boolean;
}

/** A model's reasoning before its answer. */
export function ThinkBlock({ reasoning, isRunning, isWriting }: ThinkBlockProps) {
  const [isOpened, setOpened] = useState(false);
  const isOpen = isRunning || isOpened;
  return (
    <div className={styles.thinking}>
      <button type="button" aria-expanded={isOpen} disabled={isRunning} onClick={() => setOpened(!isOpened)}>
        <ChevronRight size={12} aria-hidden />
        思考过程（点击{isOpen ? '收起' : '展开'}）
      </button>
      {isOpen && <ChatMarkdown content={reasoning} isWriting={isWriting} />}
    </div>
  );
}
