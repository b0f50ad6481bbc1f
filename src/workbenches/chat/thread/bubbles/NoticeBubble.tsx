import { RotateCw, Trash2 } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import type { ChatMessage } from '@/storage/conversations/records';
import { WayOutButton } from '@/workbenches/frame/WayOutButton';
import { regenerateMessage } from '../../conversation/messageActions';
import { messageKey, stripStatusPrefix } from '../../conversation/messageText';
import { ActionButton } from '../actions/ActionButton';
import { CopyErrorDetailsButton } from '../actions/CopyErrorDetailsButton';
import { ChatMarkdown } from '../markdown/ChatMarkdown';
import styles from './bubbles.module.css';
import { useExit } from './useExit';

const Retry = ({ of }: { of: string }) => (
  <Button variant="secondary" size="sm" iconLeft={<RotateCw />} onClick={() => void regenerateMessage(of)}>
    重试
  </Button>
);

/** Stands under a question that was stopped, or left with the studio, before its answer began. */
export const UnansweredNotice = ({ question }: { question: ChatMessage }) => (
  <article className={styles.message} data-role="system">
    <div className={styles.bubble}>
      这条提问没有回答
      <div className={styles.remedies}>
        <Retry of={messageKey(question)} />
      </div>
    </div>
  </article>
);

/** A notice that tells why there is no answer. */
export function NoticeBubble({ message }: { message: ChatMessage }) {
  const { content } = message;
  const key = messageKey(message);
  const { ref, exit } = useExit(key);
  return (
    <article ref={ref} className={styles.message} data-role="system">
      <div className={styles.bubble}>
        <ChatMarkdown content={stripStatusPrefix(content)} />
        <div className={styles.remedies}>
          <Retry of={key} />
          <CopyErrorDetailsButton message={message} />
          <ActionButton label="删除" onClick={exit}>
            <Trash2 size={14} />
          </ActionButton>
          <WayOutButton error={content} />
        </div>
      </div>
    </article>
  );
}
