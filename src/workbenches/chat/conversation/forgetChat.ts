import { conversationManager } from '@/storage/services';
import { emptyChat, useChatController } from './chatStore';
import { readConversationsAgain } from './conversations';
import { stopGeneration } from './replies/reply';

/**
 * Empties the chat when an account's data is removed from the browser. Call this after removing the settings and before
 * the files: writes under way would bring conversations back.
 */
export async function forgetChat(): Promise<void> {
  stopGeneration();
  await conversationManager.flushConversations();
  useChatController.setState(emptyChat());
  readConversationsAgain();
}
