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
          <Button
            variant="secondary"
            size="sm"
            iconLeft={<RotateCw />}
            onClick={() => void regenerateMessage(key)}
          >
            重试
          </Button>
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
