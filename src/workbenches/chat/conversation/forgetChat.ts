import { conversationManager } from '@/storage/services';
import { emptyChat, useChatController } from './chatStore';
import { readConversationsAgain } from './conversations';
import { stopGeneration } from './replies/reply';

/**
 * When the browser's data goes with its account: after the settings, and before the files. What is still on its way to the
 * disk would come back.
 */
export async function forgetChat(): Promise<void> {
  stopGeneration();
  await conversationManager.flushConversations();
  useChatController.setState(emptyChat());
  readConversationsAgain();
}
