import { createLog } from '@/common/log';
import type {
  ChatAssistant,
  ChatConversation,
  ChatMessage,
  ListedConversation,
} from '@/storage/conversations/records';
import { conversationManager } from '@/storage/services';
import { changeConversation, findConversation } from './chatStore';
import { tellOtherTabs } from './otherTabs';

const log = createLog('useMessages');

/** How an assistant stands in a conversation that is held with it. */
export const heldWith = (
  assistant: ChatAssistant | null,
): Pick<ChatConversation, 'assistant' | 'assistantId'> => ({
  assistant: assistant ?? undefined,
  assistantId: assistant?.id ?? null,
});

function titleOf({ isTitled, title, assistant, messages = [] }: ListedConversation): string {
  if (isTitled) return title;
  if (assistant?.name) return assistant.name;
  const [first] = messages;
  return first ? `${first.content.slice(0, 30)}...` : title;
}

interface Saving {
  /** On the disk at once, and not only when nothing else changes for a while. */
  now?: boolean;
}

const isWhole = (conversation?: ListedConversation): conversation is ChatConversation =>
  conversation?.messages !== undefined;

/** A conversation whose messages are here already. */
export function findWhole(id: string): ChatConversation | undefined {
  const conversation = findConversation(id);
  return isWhole(conversation) ? conversation : undefined;
}

/** Reads the messages too. Undefined when the conversation is gone, or can't be read. */
export async function readWhole(id: string): Promise<ChatConversation | undefined> {
  const stored = await conversationManager.readConversation(id);
  // What was changed on the screen meanwhile is newer.
  if (stored) changeConversation(id, listed => ({ ...stored, ...listed }));
  return findWhole(id);
}

/** Stores a conversation as it is. */
export async function storeConversation(id: string, { now = false }: Saving = {}): Promise<void> {
  try {
    const conversation = findWhole(id) ?? (await readWhole(id));
    if (!conversation) return;
    await conversationManager.saveChatConversation(conversation);
    tellOtherTabs({ saved: conversation });
    if (now) await conversationManager.flushConversations();
  } catch (error) {
    log.error('保存对话失败:', error);
  }
}

/** Stores a conversation in which something was said, which makes it one of today. */
export function saveConversation(id: string, saving?: Saving): Promise<void> {
  const time = Date.now();
  changeConversation(id, conversation => ({
    title: titleOf(conversation),
    createdAt: time,
    updatedAt: time,
  }));
  return storeConversation(id, saving);
}

/** An empty conversation, which isn't shown or stored by that. */
export function createConversation(assistant: ChatAssistant | null): ChatConversation {
  const messages: ChatMessage[] = [];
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
