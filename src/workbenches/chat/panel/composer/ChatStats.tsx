import { oncePer } from '@/common/oncePer';
import type { ChatMessage } from '@/storage/conversations/records';
import { type ChatState, useChatController } from '../../conversation/chatStore';
import styles from './composer.module.css';
import { estimateTokens, formatChatStats } from './stats';

const tokensOf = oncePer(({ content }: ChatMessage) => estimateTokens(content));

/** The conversation's numbers. A reply is counted when it is complete, as counting with every piece would be slow. */
function statsOf({ currentMessages, reply }: ChatState): string {
  const complete = reply ? currentMessages.slice(0, -1) : currentMessages;
  const tokens = complete.reduce((sum, message) => sum + tokensOf(message), 0);
  return currentMessages.length > 0 ? formatChatStats(currentMessages.length, tokens) : '';
}

/** Shows the length of the conversation, all of which is sent with each question. */
export const ChatStats = () => (
  <small className={styles.stats} title="消息数 · 估计的文字 token 数，每次提问都会一并发送">
    {useChatController(statsOf)}
  </small>
);
