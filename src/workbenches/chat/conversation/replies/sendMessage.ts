import type { ChatAttachment } from '@/storage/conversations/records';
import { keepAttachments } from '../attachments/keepAttachments';
import { changeMessages, showConversations, useChatController } from '../chatStore';
import { createConversation, saveConversation } from '../saving';
import { answerQuestion } from './reply';

/** The conversation for a question; a new one when none is open. */
function openConversation(): string {
  const { currentConversationId, conversations, currentAssistant } = useChatController.getState();
  if (currentConversationId) return currentConversationId;
  const conversation = createConversation(currentAssistant);
  showConversations({
    conversations: [conversation, ...conversations],
    currentConversationId: conversation.id,
  });
  return conversation.id;
}

/**
 * Adds a question to the conversation and has the model answer. Resolves when the reply has ended; does nothing while
 * another is written.
 */
export async function sendMessage(
  content: string,
  attachment?: ChatAttachment,
  attachments = attachment ? [attachment] : [],
): Promise<void> {
  if (useChatController.getState().reply) return;
  const conversationId = openConversation();
  const question = {
    id: crypto.randomUUID(),
    role: 'user' as const,
    content,
    timestamp: Date.now(),
    ...(attachments.length > 0 && { attachment: attachments[0], attachments }),
  };
  changeMessages(conversationId, messages => [...messages, question]);
  if (attachments.length > 0) void keepAttachments(conversationId, question.id, attachments);
  else void saveConversation(conversationId, { now: true });
  await answerQuestion(conversationId, question.id);
}
