import { memo, useDeferredValue } from 'react';
import type { ChatMessage } from '@/storage/conversations/records';
import { useChatModel } from '../conversation/chatModel';
import { useChatController } from '../conversation/chatStore';
import { messageKey } from '../conversation/messageText';
import { AiMessageBubble } from './bubbles/AiMessageBubble';
import { NoticeBubble, UnansweredNotice } from './bubbles/NoticeBubble';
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

interface MessagesProps extends Pick<ThreadActions, 'onZoom'> {
  messages: readonly ChatMessage[];
  replyKey?: string;
}

/** One message. Memoised, so that a streaming reply draws only its own message again. */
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

/** The number of messages that fill any screen. */
const firstShown = 30;

/** The list of messages. The last ones are drawn at once, the older ones when the page is idle. */
function Messages({ messages, replyKey, onZoom }: MessagesProps) {
  const from = useDeferredValue(0, Math.max(0, messages.length - firstShown));
  const days = dayLines(messages);
  return messages
    .slice(from)
    .map((message, index) => (
      <Message
        key={messageKey(message)}
        message={message}
        isRunning={messageKey(message) === replyKey}
        dayLine={days[from + index]}
        onZoom={onZoom}
      />
    ));
}

/** Shows the current conversation. */
export function ChatThreadView({ onFillComposer, onZoom }: ThreadActions) {
  const messages = useChatController(state => state.currentMessages);
  const reply = useChatController(state => state.reply);
  const assistant = useChatController(state => state.currentAssistant);
  const { currentModel } = useChatModel();
  const id = useChatController(state => state.currentConversationId);
  const { viewport, content } = useStickToBottom(messages.length, id);
  const last = messages.at(-1);
  return (
    <div ref={viewport} className={styles.viewport}>
      <div ref={content} className={styles.thread} role="log" aria-busy={reply !== undefined}>
        {messages.length === 0 && <ChatEmptyState assistant={assistant} onFill={onFillComposer} />}
        <Messages key={id} messages={messages} replyKey={reply?.key} onZoom={onZoom} />
        {!reply && last?.role === 'user' && <UnansweredNotice question={last} />}
        {reply && (
          <ReplyWaitIndicator
            model={currentModel}
            since={reply.since}
            slowHintOnly={messages.some(message => messageKey(message) === reply.key)}
          />
        )}
      </div>
    </div>
  );
}
