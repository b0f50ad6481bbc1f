import { createLog } from '@/common/log';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import type { ChatAssistant } from '@/storage/conversations/records';
import { withItem } from '@/storage/settingsList';
import { changeConversation, useChatController } from './chatStore';
import { belongsToAssistant, deleteAssistantConversations, selectAssistant } from './conversations';
import { setParameters } from './parameters';
import { heldWith, storeConversation } from './saving';
import { storedAssistants } from './storedSettings';

const log = createLog('useMessages');

/** Changes the stored list of assistants. It is read anew, since another tab may have changed it. */
function changeAssistants(change: (assistants: ChatAssistant[]) => ChatAssistant[]): void {
  const customAssistants = change(storedAssistants.read());
  if (!storedAssistants.write(customAssistants)) {
    log.error('保存助手设置失败:', 'localStorage');
    toast.error('助手保存失败：本机存储空间不足，关闭窗口后会丢失');
  }
  useChatController.setState({ customAssistants });
}

const newId = () => `custom-${Date.now()}`;

/** A new assistant, as the editor shows it at first. */
export const newAssistant = (): ChatAssistant => ({
  id: newId(),
  name: '',
  icon: '🤖',
  description: '自定义助手',
  systemPrompt: '',
  category: 'custom',
  isCustom: true,
});

/** Selects a preset assistant. One that was picked before keeps the user's changes. */
export function addPresetAssistant(preset: ChatAssistant): Promise<void> {
  const stored = storedAssistants.read().find(({ id }) => id === preset.id);
  if (!stored) changeAssistants(assistants => [...assistants, preset]);
  return selectAssistant(stored ?? preset);
}

/** Stores an edited assistant. A new one is selected; conversations with an existing one are updated. */
export async function upsertAssistant(assistant: ChatAssistant): Promise<void> {
  const isNew = storedAssistants.read().every(({ id }) => id !== assistant.id);
  changeAssistants(assistants => withItem(assistants, assistant));
  const { currentAssistant, conversations } = useChatController.getState();
  if (!isNew) {
    for (const { id } of conversations.filter(given => belongsToAssistant(given, assistant))) {
      changeConversation(id, () => heldWith(assistant));
      void storeConversation(id);
    }
  }
  if (isNew || currentAssistant?.id === assistant.id) await selectAssistant(assistant);
}

export function duplicateAssistant(assistant: ChatAssistant): Promise<void> {
  const copy = { ...assistant, id: newId(), name: `${assistant.name} (复制)`, isCustom: true };
  changeAssistants(assistants => [...assistants, copy]);
  return selectAssistant(copy);
}

/** Deletes an assistant with its conversations, if the user agrees. */
export async function deleteCustomAssistant(id: string): Promise<void> {
  const name = storedAssistants.read().find(assistant => assistant.id === id)?.name || '此助手';
  const isAgreed = await confirmDialog({
    title: '删除助手',
    confirmLabel: '删除',
    message: `确定删除「${name}」吗？\n\n删除助手将同时删除该助手下的所有对话记录，此操作不可恢复。`,
  });
  if (!isAgreed) return;
  if (useChatController.getState().currentAssistant?.id === id) await selectAssistant(null);
  changeAssistants(assistants => assistants.filter(assistant => assistant.id !== id));
  await deleteAssistantConversations(id);
}

/**
 * Sets the length and temperature of answers. With an assistant they are stored in the conversation, and in the
 * assistant itself if it is the user's own.
 */
export function updateAssistantSettings(maxTokens: number, temperature: number): void {
  const settings = { maxTokens, temperature };
  setParameters(settings);
  const { currentAssistant, currentConversationId } = useChatController.getState();
  if (!currentAssistant) return;
  const changed = { ...currentAssistant, settings };
  useChatController.setState({ currentAssistant: changed });
  if (currentConversationId) {
    changeConversation(currentConversationId, () => heldWith(changed));
    void storeConversation(currentConversationId);
  }
  if (changed.isCustom) {
    changeAssistants(assistants =>
      assistants.map(given => (given.id === changed.id ? { ...given, settings } : given)),
    );
  }
}
