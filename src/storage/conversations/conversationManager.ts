import { createSerialQueue, mapWithLimit } from '@/common/async';
import { createLog } from '@/common/log';
import type { HostResult } from '@/common/results';
import { settingsKeys } from '@/common/settings';
import { platformMedia } from '../media/platformMedia';
import { createSettingsList, withItem } from '../settingsList';
import type { ChatConversation, ListedConversation } from './records';

const log = createLog('Storage');
const quietTime = 2000;

/** The host answers a full disk with `success` false, it doesn't throw. */
function requireSuccess(answer: HostResult | undefined) {
  if (!answer?.success) throw new Error(answer?.error || 'failed');
}

/** Keeps the AI chat's conversations: one file each, or a list in the settings store where there are no files. */
export function createConversationManager() {
  const legacy = createSettingsList<ChatConversation>(settingsKeys.conversations);
  /** Conversations that wait for their file, or are being written. */
  const pending = new Map<string, ChatConversation>();
  /** Writes in turn: a deletion must not be overtaken by a write that began before it. */
  const enqueue = createSerialQueue();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let writing: Promise<void> = Promise.resolve();

  const hasConversationFiles = () => platformMedia().saveConversationFile !== undefined;

  async function writeFile(conversation: ChatConversation) {
    const file = { conversationId: conversation.id, content: JSON.stringify(conversation) };
    requireSuccess(await platformMedia().saveConversationFile?.(file));
  }

  /** Takes conversations out of the settings store. */
  function dropFromSettings(isDropped: (conversation: ChatConversation) => boolean) {
    const stored = legacy.read();
    const others = stored.filter(conversation => !isDropped(conversation));
    return others.length === stored.length || legacy.write(others);
  }

  async function writeWaiting(failureText: string) {
    for (const id of [...pending.keys()]) {
      await enqueue(id, async () => {
        const conversation = pending.get(id);
        if (!conversation) return;
        await writeFile(conversation);
        if (pending.get(id) === conversation) pending.delete(id);
        // An older copy that was never moved would take the file's place some day.
        dropFromSettings(old => old.id === id);
      }).catch(error => log.error(`${failureText} ${id}:`, error));
    }
  }

  /** Resolves when earlier writes are done too, so that the page can close afterwards. */
  function writePending(failureText: string) {
    clearTimeout(timer);
    writing = writing.then(() => writeWaiting(failureText));
    return writing;
  }

  function debouncedWriteToFile() {
    clearTimeout(timer);
    timer = setTimeout(() => void writePending('写入对话失败'), quietTime);
  }

  async function readConversation(id: string): Promise<ChatConversation | undefined> {
    const unwritten = pending.get(id);
    if (unwritten) return unwritten;
    const answer = await platformMedia()
      .readConversationFile?.(id)
      .catch(() => undefined);
    if (!answer?.success || !answer.data) return legacy.read().find(conversation => conversation.id === id);
    try {
      return JSON.parse(answer.data);
    } catch {
      log.warn('解析对话文件失败:', id);
      return undefined;
    }
  }

  /** In no order. A new conversation is listed once its file is written. Fails when the files can't be listed. */
  async function listConversations(): Promise<ListedConversation[]> {
    if (!hasConversationFiles()) return legacy.read();
    const listing = await platformMedia().getAllConversations?.();
    requireSuccess(listing);
    const listed = (listing?.conversations ?? []).map(
      ({ messageCount: _, ...entry }) => pending.get(entry.id) ?? entry,
    );
    const unmoved = legacy.read().filter(old => listed.every(({ id }) => id !== old.id));
    return [...listed, ...unmoved];
  }

  function saveChatConversationToLocalStorage(conversation: ChatConversation) {
    if (legacy.write(withItem(legacy.read(), conversation))) return;
    log.error('保存到 localStorage 失败:', conversation.id);
    throw new Error('localStorage 空间不足或不可用');
  }

  return {
    hasConversationFiles,
    debouncedWriteToFile,
    saveChatConversationToLocalStorage,
    getChatConversationsFromLocalStorage: legacy.read,

    /** Written once nothing was saved for two seconds. */
    async saveChatConversation(conversation: ChatConversation) {
      if (!hasConversationFiles()) {
        saveChatConversationToLocalStorage(conversation);
        return;
      }
      pending.set(conversation.id, conversation);
      debouncedWriteToFile();
    },

    listConversations,
    readConversation,
    /** All of them whole, which takes a while. */
    async getChatConversations() {
      const read = await mapWithLimit(await listConversations(), 16, ({ id }) => readConversation(id));
      return read.filter(conversation => conversation !== undefined);
    },

    /** Writes what is pending, now. */
    flushConversations: () => writePending('强制写入对话失败'),

    async deleteChatConversation(id: string) {
      pending.delete(id);
      if (hasConversationFiles()) {
        await enqueue(id, async () =>
          requireSuccess(await platformMedia().deleteConversationFile?.(id)),
        ).catch(error => log.error('删除文件失败:', error));
      }
      if (!dropFromSettings(conversation => conversation.id === id)) {
        log.error('从 localStorage 删除失败:', id);
      }
    },

    /** Another window has stored a newer state, or none: the one that waits here must not take its place. */
    noteStoredElsewhere(id: string, conversation?: ChatConversation) {
      if (!conversation) pending.delete(id);
      else if (pending.has(id)) {
        pending.set(id, conversation);
        // The old state may just be on its way into the file.
        debouncedWriteToFile();
      }
    },

    /** Moves conversations that earlier versions kept in the settings store. What can't be written stays there. */
    async migrateConversationsToFiles() {
      const stored = legacy.read();
      if (!hasConversationFiles() || stored.length === 0) return { migrated: 0, failed: 0 };
      log.info(`开始迁移 ${stored.length} 个对话到文件系统...`);
      const moved = new Set<ChatConversation['id']>();
      for (const conversation of stored) {
        await writeFile(conversation).then(
          () => moved.add(conversation.id),
          error => log.error('迁移对话失败:', conversation.id, error),
        );
      }
      dropFromSettings(({ id }) => moved.has(id));
      const failed = stored.length - moved.size;
      if (failed === 0) log.info('对话迁移完成，已清空 localStorage');
      return { migrated: moved.size, failed };
    },
  };
}
