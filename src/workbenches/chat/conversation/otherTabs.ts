import type { ChatConversation } from '@/storage/conversations/records';
import { conversationManager } from '@/storage/services';
import { changeMessages, showConversations, useChatController } from './chatStore';
import { messageKey } from './messageText';

/**
 * The messages between tabs of the browser edition. Without them, a tab would overwrite another one's answers with its
 * old copy.
 */
type News = { saved: ChatConversation } | { deletedId: string };

const channel = typeof BroadcastChannel === 'undefined' ? undefined : new BroadcastChannel('orvex_chat');

export const tellOtherTabs = (news: News): void => channel?.postMessage(news);

/** Adds another tab's messages to a conversation in which this tab is writing a reply. */
function joinMessages({ id, messages: theirs }: ChatConversation, ownReply: string): void {
  changeMessages(id, messages => {
    const said = new Map(messages.map(message => [messageKey(message), message]));
    for (const message of theirs)
      if (messageKey(message) !== ownReply) said.set(messageKey(message), message);
    return [...said.values()].sort((one, other) => one.timestamp - other.timestamp);
  });
}

/**
 * Applies another tab's change. Deleted conversations disappear; of two copies the newer counts. A conversation in
 * which this tab is writing a reply is merged instead.
 */
function hear(news: News): void {
  const { conversations, currentConversationId, reply } = useChatController.getState();
  const id = 'saved' in news ? news.saved.id : news.deletedId;
  if (reply && id === currentConversationId) {
    if ('saved' in news) joinMessages(news.saved, reply.key);
    return;
  }
  const own = conversations.find(conversation => conversation.id === id);
  if ('saved' in news && own && own.updatedAt >= news.saved.updatedAt) return;
  conversationManager.noteStoredElsewhere(id, 'saved' in news ? news.saved : undefined);
  const others = conversations.filter(conversation => conversation !== own);
  showConversations({ conversations: 'saved' in news ? [news.saved, ...others] : others });
}

channel?.addEventListener('message', ({ data }: MessageEvent<News>) => hear(data));
