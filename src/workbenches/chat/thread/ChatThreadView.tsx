import { StickyNote } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import type { ChatMessage } from '@/storage/conversations/records';
import { useChatController } from '../conversation/chatStore';
import { sendMessageToCanvas } from '../conversation/messageActions';
import { messageKey, replyParts, stripStatusPrefix } from '../conversation/messageText';
import styles from './thread.module.css';

function Message({ message }: { message: ChatMessage }) {
  const { role, content } = message;
  const isRunning = useChatController(({ reply }) => reply?.key === messageKey(message));
  const text = role === 'assistant' ? replyParts(message).answer : stripStatusPrefix(content);
  return (
    <article className={styles.message} data-role={role}>
      <p>{text}</p>
      {role === 'assistant' && !isRunning && (
        <IconButton
          label="发送到画布（成为文本节点）"
          onClick={() => sendMessageToCanvas(messageKey(message))}
        >
          <StickyNote size={14} />
        </IconButton>
      )}
    </article>
  );
}

/** The current conversation. */
export function ChatThreadView() {
  const messages = useChatController(state => state.currentMessages);
  const isWaiting = useChatController(({ reply }) => reply !== undefined);
  return (
    <div className={styles.thread} role="log">
      {messages.map(message => (
        <Message key={messageKey(message)} message={message} />
      ))}
      {isWaiting && <p>正在回复…</p>}
    </div>
  );
}
