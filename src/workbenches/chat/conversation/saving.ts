import { createLog } from '@/common/log';
import type { ChatAssistant, ChatConversation, ChatMessage } from '@/storage/conversations/records';
import { conversationManager } from '@/storage/services';
import { changeConversation, findConversation } from './chatStore';

const log = createLog('useMessages');

/** How an assistant stands in a conversation that is held with it. */
export const heldWith = (
  assistant: ChatAssistant | null,
): Pick<ChatConversation, 'assistant' | 'assistantId'> => ({
  assistant: assistant ?? undefined,
  assistantId: assistant?.id ?? null,
});

function titleOf({ isTitled, title, assistant, messages }: ChatConversation): string {
  if (isTitled) return title;
  if (assistant?.name) return assistant.name;
  const [first] = messages;
  return first ? `${first.content.slice(0, 30)}...` : title;
}

/** Stores a conversation that has changed; `now` also puts it on the disk at once. */
export async function saveConversation(id: string, { now = false } = {}): Promise<void> {
  const time = Date.now();
  changeConversation(id, conversation => ({
    title: titleOf(conversation),
    createdAt: time,
    updatedAt: time,
  }));
  const conversation = findConversation(id);
  if (!conversation) return;
  try {
    await conversationManager.saveChatConversation(conversation);
    if (now) await conversationManager.flushConversations();
  } catch (error) {
    log.error('保存对话失败:', error);
  }
}

/** Begins a conversation, which isn't shown by that. */
export function createConversation(
  assistant: ChatAssistant | null,
  messages: ChatMessage[] = [],
): ChatConversation {
  let time = Date.now();
  while (findConversation(`chat-${time}`)) time += 1;
  return {
    id: `chat-${time}`,
    title: assistant?.name || '新对话',
    messages,
    createdAt: time,
    updatedAt: time,
    ...heldWith(assistant),
  };
}
