import type { ChatAttachment } from '@/storage/conversations/records';
import { keepAttachments } from '../attachments/keepAttachments';
import { changeMessages, useChatController } from '../chatStore';
import { openNewConversation, saveConversation } from '../saving';
import { answerQuestion } from './reply';

/**
 * Adds a question to the conversation and has the model answer. Resolves when the reply has ended; does nothing while
 * another is written.
 */
export async function sendMessage(
  content: string,
  attachment?: ChatAttachment,
  attachments = attachment ? [attachment] : [],
): Promise<void> {
  const { reply, currentConversationId, currentAssistant } = useChatController.getState();
  if (reply) return;
  const conversationId = currentConversationId ?? openNewConversation(currentAssistant);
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
