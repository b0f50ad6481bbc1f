import { memo } from 'react';
import type { ChatMessage } from '@/storage/conversations/records';
import { useChatModel } from '../conversation/chatModel';
import { useChatController } from '../conversation/chatStore';
import { messageKey } from '../conversation/messageText';
import { AiMessageBubble } from './bubbles/AiMessageBubble';
import { NoticeBubble } from './bubbles/NoticeBubble';
import { UserMessageBubble } from './bubbles/UserMessageBubble';
import { dayLines } from './dayLines';
import { ChatEmptyState } from './pieces/ChatEmptyState';
import { ReplyWaitIndicator } from './pieces/ReplyWaitIndicator';
import styles from './thread.module.css';
import { useStickToBottom } from './useStickToBottom';

interface ThreadActions {
  /** Puts a text into the composer, without sending it. */
  onFillComposer?(text: string): void;
  /** Shows an answer with more room. */
  onZoom?(message: ChatMessage): void;
}

interface MessageProps extends Pick<ThreadActions, 'onZoom'> {
  message: ChatMessage;
  isRunning: boolean;
  dayLine?: string;
}

/** While a reply streams, only its own message is drawn again. */
const Message = memo(function Message({ message, isRunning, dayLine, onZoom }: MessageProps) {
  return (
    <>
      {dayLine && <div className={styles.day}>{dayLine}</div>}
      {message.role === 'user' && <UserMessageBubble message={message} />}
      {message.role === 'system' && <NoticeBubble message={message} />}
      {message.role === 'assistant' && (
        <AiMessageBubble message={message} isRunning={isRunning} onZoom={onZoom} />
      )}
    </>
  );
});

/** The current conversation. */
export function ChatThreadView({ onFillComposer, onZoom }: ThreadActions) {
  const messages = useChatController(state => state.currentMessages);
  const reply = useChatController(state => state.reply);
  const assistant = useChatController(state => state.currentAssistant);
  const { currentModel } = useChatModel();
  const id = useChatController(state => state.currentConversationId);
  const { viewport, content } = useStickToBottom(messages.length, id);
  const days = dayLines(messages);
  const isRunning = (message: ChatMessage) => messageKey(message) === reply?.key;
  return (
    <div ref={viewport} className={styles.viewport}>
      <div ref={content} className={styles.thread} role="log" aria-busy={reply !== undefined}>
        {messages.length === 0 && <ChatEmptyState assistant={assistant} onFill={onFillComposer} />}
        {messages.map((message, index) => (
          <Message
            key={messageKey(message)}
            message={message}
            isRunning={isRunning(message)}
            dayLine={days[index]}
            onZoom={onZoom}
          />
        ))}
        {reply && (
          <ReplyWaitIndicator
            model={currentModel}
            since={reply.since}
            slowHintOnly={messages.some(isRunning)}
          />
        )}
      </div>
    </div>
  );
}
