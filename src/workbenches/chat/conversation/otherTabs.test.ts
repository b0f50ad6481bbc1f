import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test } from 'vitest';
import type { ChatConversation } from '@/storage/conversations/records';
import { conversationManager } from '@/storage/services';
import { findConversation, showConversations } from './chatStore';
import { renameConversation } from './conversations';

test.each([
  ['the answer that came there', '答'],
  ['nothing of a conversation that was deleted there', undefined],
])('what waits to be written here leaves another window %s', async (_, answer) => {
  const files = new Map<string, string>();
  enterDesktop({
    async saveConversationFile({ conversationId, content }) {
      files.set(conversationId, content);
      return { success: true, path: '' };
    },
  });
  const otherTab = new BroadcastChannel('orvex_chat');
  onTestFinished(() => otherTab.close());
  const chat: ChatConversation = {
    id: 'a',
    title: '',
    messages: [],
    createdAt: 1,
    updatedAt: 1,
    assistantId: null,
  };
  showConversations({ conversations: [chat] });
  renameConversation('a', '新名');

  const message = { id: 'm', role: 'assistant' as const, content: answer ?? '', timestamp: 1 };
  const saved = { ...chat, messages: [message], updatedAt: Date.now() + 1000 };
  otherTab.postMessage(answer ? { saved } : { deletedId: 'a' });
  await expect.poll(() => findConversation('a')).toEqual(answer && saved);
  await conversationManager.flushConversations();
  expect(files.get('a')).toEqual(answer && JSON.stringify(saved));
});
