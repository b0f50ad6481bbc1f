import { createLog } from '@/common/log';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { toast } from '@/kit/dialogs/toast';
import type { ChatAssistant, ChatConversation, ListedConversation } from '@/storage/conversations/records';
import { conversationManager } from '@/storage/services';
import { changeConversation, findConversation, showConversations, useChatController } from './chatStore';
import { tellOtherTabs } from './otherTabs';
import { applyAssistantSettings, setParameters } from './parameters';
import { stopGeneration } from './replies/reply';
import { findWhole, openNewConversation, readWhole, saveConversation, storeConversation } from './saving';
import { defaultParameters, readParameters } from './storedSettings';

const log = createLog('useMessages');

async function moveIntoFiles(): Promise<void> {
  if (readSetting(settingsKeys.chatMigrated)) return;
  try {
    const { migrated, failed } = await conversationManager.migrateConversationsToFiles();
    if (migrated > 0) log.info(`已迁移 ${migrated} 个对话到文件系统`);
    if (failed === 0) writeSetting(settingsKeys.chatMigrated, 'true');
  } catch (error) {
    log.error('迁移对话失败:', error);
  }
}

async function readConversations(): Promise<void> {
  useChatController.setState({ listing: 'reading' });
  await moveIntoFiles();
  const stored = await conversationManager.listConversations();
  // The user may have asked something before the disk was read.
  const { conversations } = useChatController.getState();
  showConversations({
    conversations: [...conversations, ...stored.filter(({ id }) => !findConversation(id))],
  });
  useChatController.setState({ listing: 'read' });
}

let reading: Promise<void> | undefined;

/**
 * Reads the stored conversations when the chat first opens. From then on the store's list counts. After a failure the
 * next call tries again.
 */
export function loadConversations(): Promise<void> {
  reading ??= readConversations().catch(error => {
    reading = undefined;
    useChatController.setState({ listing: 'failed' });
    log.error('读取对话失败:', error);
  });
  return reading;
}

/** Lets the next call read the disk again, as it has another account's conversations now. */
export function readConversationsAgain(): void {
  reading = undefined;
}

/**
 * Whether a conversation was held with this assistant. Older records have no `assistantId`, only a copy of the
 * assistant.
 */
export const belongsToAssistant = (
  { assistantId, assistant }: ListedConversation,
  owner: Pick<ChatAssistant, 'id'> | null,
): boolean => (assistantId ?? assistant?.id ?? null) === (owner?.id ?? null);

let wanted: string | undefined;

/** Opens a stored conversation and gives it today's date, unless the user has opened another one while it was read. */
async function resumeConversation(
  id: string,
  onShown?: (conversation: ChatConversation) => void,
): Promise<void> {
  const before = useChatController.getState().currentConversationId;
  wanted = id;
  const conversation = findWhole(id) ?? (await readWhole(id));
  const { currentConversationId, reply } = useChatController.getState();
  if (wanted !== id || currentConversationId !== before || reply) return;
  if (!conversation) {
    toast.error('会话读取失败，请重试');
    return;
  }
  onShown?.(conversation);
  showConversations({ currentConversationId: id });
  if (conversation.messages.length > 0) void saveConversation(id);
}

/** Opens a stored conversation, and selects its assistant. */
export async function switchConversation({ id }: Pick<ChatConversation, 'id'>): Promise<void> {
  if (!findConversation(id) || id === useChatController.getState().currentConversationId) return;
  stopGeneration();
  await resumeConversation(id, ({ assistant }) => {
    useChatController.setState({ currentAssistant: assistant ?? null });
    setParameters(assistant ? (assistant.settings ?? defaultParameters) : readParameters());
  });
}

/** Begins an empty conversation with the current assistant. */
export function newConversation(): void {
  const { currentConversationId, currentAssistant } = useChatController.getState();
  if (currentConversationId === null) return;
  stopGeneration();
  void storeConversation(openNewConversation(currentAssistant));
}

/** Selects an assistant, or none, and opens the latest conversation with it. */
export async function selectAssistant(assistant: ChatAssistant | null): Promise<void> {
  const isOther = useChatController.getState().currentAssistant?.id !== assistant?.id;
  if (isOther) stopGeneration();
  applyAssistantSettings(assistant);
  if (!isOther) return;
  showConversations({ currentConversationId: null });
  // Without waiting, a new conversation would be created while the latest one is still being read.
  await loadConversations();
  const { currentAssistant, currentConversationId, conversations } = useChatController.getState();
  if (currentAssistant?.id !== assistant?.id || currentConversationId !== null) return;
  const [latest] = conversations
    .filter(conversation => belongsToAssistant(conversation, assistant))
    .sort((one, other) => other.updatedAt - one.updatedAt);
  if (latest) await resumeConversation(latest.id);
  else void storeConversation(openNewConversation(assistant));
}

/** Leaves the conversation, which stays stored. */
export function clearConversation(): void {
  stopGeneration();
  showConversations({ currentConversationId: null });
}

async function deleteConversations(ids: readonly string[]): Promise<void> {
  const { currentConversationId, currentAssistant, conversations } = useChatController.getState();
  const hasCurrent = currentConversationId !== null && ids.includes(currentConversationId);
  if (hasCurrent) stopGeneration();
  showConversations({ conversations: conversations.filter(({ id }) => !ids.includes(id)) });
  if (hasCurrent) void storeConversation(openNewConversation(currentAssistant));
  for (const id of ids) {
    await conversationManager.deleteChatConversation(id);
    tellOtherTabs({ deletedId: id });
  }
}

export const deleteConversation = (id: string): Promise<void> => deleteConversations([id]);

export async function deleteAssistantConversations(assistantId: string): Promise<void> {
  await loadConversations();
  const { conversations } = useChatController.getState();
  await deleteConversations(
    conversations.filter(given => belongsToAssistant(given, { id: assistantId })).map(({ id }) => id),
  );
}

/** Gives a conversation a title of the user's own, which later messages don't change. */
export function renameConversation(id: string, title: string): void {
  changeConversation(id, () => ({ title, isTitled: true, updatedAt: Date.now() }));
  void storeConversation(id);
}
