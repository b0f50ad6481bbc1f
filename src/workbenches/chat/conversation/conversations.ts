import { createLog } from '@/common/log';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import type { ChatAssistant, ChatConversation } from '@/storage/conversations/records';
import { conversationManager } from '@/storage/services';
import { changeConversation, findConversation, showConversations, useChatController } from './chatStore';
import { stopGeneration } from './replies/reply';
import { createConversation, saveConversation } from './saving';

const log = createLog('useMessages');

async function moveIntoFiles(): Promise<void> {
  if (readSetting(settingsKeys.chatMigrated)) return;
  try {
    const { migrated } = await conversationManager.migrateConversationsToFiles();
    if (migrated > 0) log.info(`已迁移 ${migrated} 个对话到文件系统`);
    writeSetting(settingsKeys.chatMigrated, 'true');
  } catch (error) {
    log.error('迁移对话失败:', error);
  }
}

async function readConversations(): Promise<void> {
  await moveIntoFiles();
  const stored = await conversationManager.getChatConversations();
  // A question may have been quicker than the disk.
  const { conversations } = useChatController.getState();
  showConversations({
    conversations: [...conversations, ...stored.filter(({ id }) => !findConversation(id))],
  });
}

let reading: Promise<void> | undefined;

/** Reads the stored conversations when the chat first opens; from then on the list of the store is the truth. */
export function loadConversations(): Promise<void> {
  reading ??= readConversations().catch(error => {
    reading = undefined;
    log.error('读取对话失败:', error);
  });
  return reading;
}

/** The assistant that a conversation was held with. Older records name it only in its copy. */
export const belongsToAssistant = (
  { assistantId, assistant }: ChatConversation,
  owner: Pick<ChatAssistant, 'id'> | null,
): boolean => (assistantId ?? assistant?.id ?? null) === (owner?.id ?? null);

export function openNewConversation(assistant: ChatAssistant | null): void {
  const conversation = createConversation(assistant);
  const { conversations } = useChatController.getState();
  showConversations({
    conversations: [conversation, ...conversations],
    currentConversationId: conversation.id,
  });
  void saveConversation(conversation.id);
}

/** Begins an empty conversation with the current assistant. */
export function newConversation(): void {
  const { currentConversationId, currentAssistant } = useChatController.getState();
  if (currentConversationId === null) return;
  stopGeneration();
  openNewConversation(currentAssistant);
}

/** Leaves the conversation, which stays stored. */
export function clearConversation(): void {
  stopGeneration();
  showConversations({ currentConversationId: null });
}

export async function deleteConversation(id: string): Promise<void> {
  const { conversations, currentConversationId, currentAssistant } = useChatController.getState();
  if (id === currentConversationId) stopGeneration();
  showConversations({ conversations: conversations.filter(conversation => conversation.id !== id) });
  if (id === currentConversationId) openNewConversation(currentAssistant);
  await conversationManager.deleteChatConversation(id);
}

/** The title stays, whatever is said afterwards. */
export function renameConversation(id: string, title: string): void {
  const conversation = findConversation(id);
  if (!conversation) return;
  changeConversation(id, () => ({ title, isTitled: true }));
  void saveConversation(id);
}
