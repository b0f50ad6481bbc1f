/*
 * Drives the conversation manager against a map that serves as the desktop's files, with timers
 * faked so that the delay before a write can be stepped through. Saves wait in the manager until
 * the delay ends or a flush is asked for, and reach the map when the mocked write runs. A second
 * manager holds none of those waiting saves, so reading through it shows what has really been
 * stored.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createConversationManager } from './conversationManager';
import type { ChatConversation } from './records';

const files = new Map<string, string>();
const saveConversationFile = vi.fn();
let conversations: ReturnType<typeof createConversationManager>;

beforeEach(() => {
  localStorage.clear();
  files.clear();
  saveConversationFile.mockReset().mockImplementation(async ({ conversationId, content }) => {
    files.set(conversationId, content);
    return { success: true, path: conversationId };
  });
  enterDesktop({
    saveConversationFile,
    readConversationFile: async id => ({ success: true, data: files.get(id) ?? '' }),
    deleteConversationFile: async id => ({ success: files.delete(id) }),
    // The dates listed here are 0 while chat() gives 1, so a test that expects a whole chat also
    // proves that the content was read from the map.
    getAllConversations: async () => ({
      success: true,
      conversations: [...files.keys()].map(id => ({
        id,
        updatedAt: 0,
        createdAt: 0,
        title: '',
        messageCount: 0,
        assistantId: null,
      })),
    }),
  });
  conversations = createConversationManager();
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const chat = (id: string, title = id): ChatConversation => ({
  id,
  title,
  messages: [],
  createdAt: 1,
  updatedAt: 1,
  assistantId: null,
});

test('a burst of saves is written once, two seconds after its last; until then readers get the newest', async () => {
  files.set('a', JSON.stringify(chat('a')));
  await conversations.saveChatConversation(chat('a', '一'));
  await vi.advanceTimersByTimeAsync(1500);
  await conversations.saveChatConversation(chat('a', '二'));
  await conversations.saveChatConversation(chat('b'));
  // The last saves were at 1500, so this reaches 3499. The first save's own two seconds ended at
  // 2000 without a write: the later save of "a" moved the deadline. At 3500 two writes follow, one
  // for each conversation.
  await vi.advanceTimersByTimeAsync(1999);
  expect(saveConversationFile).not.toHaveBeenCalled();
  expect(await conversations.getChatConversations()).toEqual([chat('a', '二')]);
  await vi.advanceTimersByTimeAsync(1);
  expect(saveConversationFile).toHaveBeenCalledTimes(2);
  expect(await createConversationManager().getChatConversations()).toEqual([chat('a', '二'), chat('b')]);
});

test('a write that was under way does not bring a deleted conversation back', async () => {
  for (const id of ['a', 'b']) await conversations.saveChatConversation(chat(id));
  // Not awaited, so that both deletions are asked for while the flush is still pending.
  const writing = conversations.flushConversations();
  await Promise.all([
    conversations.deleteChatConversation('a'),
    conversations.deleteChatConversation('b'),
    writing,
  ]);
  expect([...files.keys()]).toEqual([]);
});

test('a write that was under way does not take the place of what another window has stored', async () => {
  await conversations.saveChatConversation(chat('a'));
  const write = saveConversationFile.getMockImplementation();
  saveConversationFile.mockImplementationOnce(async file => {
    conversations.noteStoredElsewhere('a', chat('a', '新的回答'));
    // Puts the older text into the map after the newer one was noted. Only a further write can
    // bring the newer one there, and the two seconds below leave time for it.
    return write?.(file);
  });
  await conversations.flushConversations();
  await vi.advanceTimersByTimeAsync(2000);
  expect(files.get('a')).toContain('新的回答');
});

test('what a full disk refused is written with the next try', async () => {
  saveConversationFile.mockResolvedValueOnce({ success: false, error: 'disk full' });
  await conversations.saveChatConversation(chat('a'));
  await conversations.flushConversations();
  expect(files.size).toBe(0);
  // Nothing was saved in between, so the refused conversation must still have been waiting.
  await conversations.flushConversations();
  expect(files.size).toBe(1);
});

test('an old conversation leaves the settings store once it is in a file, and never takes the place of a newer one', async () => {
  for (const id of ['a', 'b']) conversations.saveChatConversationToLocalStorage(chat(id));
  // Meets the first write, that of "a", which therefore stays in the settings store while "b"
  // moves. The list then joins both places.
  saveConversationFile.mockResolvedValueOnce({ success: false, error: 'disk full' });
  expect(await conversations.migrateConversationsToFiles()).toEqual({ migrated: 1, failed: 1 });
  expect(conversations.getChatConversationsFromLocalStorage()).toEqual([chat('a')]);
  expect(await conversations.getChatConversations()).toEqual([chat('b'), chat('a')]);

  await conversations.saveChatConversation(chat('a', '新'));
  await conversations.flushConversations();
  expect(await conversations.migrateConversationsToFiles()).toEqual({ migrated: 0, failed: 0 });
  expect(await createConversationManager().getChatConversations()).toContainEqual(chat('a', '新'));
});

test('without files conversations live in the settings store, which says when it is full', async () => {
  enterDesktop();
  await conversations.saveChatConversation(chat('a'));
  await conversations.saveChatConversation(chat('a', '新'));
  expect(await createConversationManager().getChatConversations()).toEqual([chat('a', '新')]);
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  await expect(conversations.saveChatConversation(chat('b'))).rejects.toThrow(
    'localStorage 空间不足或不可用',
  );
  full.mockRestore();
  await conversations.deleteChatConversation('a');
  // The save of "b" was rejected and isn't repeated here, yet "b" is listed: a refused save isn't
  // forgotten.
  expect((await conversations.getChatConversations()).map(({ id }) => id)).toEqual(['b']);
});
