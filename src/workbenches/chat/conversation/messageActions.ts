import { sendWindowEvent } from '@/common/windowEvents';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { drafts } from '@/kit/drafts';
import { mayOrderAgain } from '@/models/errors/waysOut';
import type { ChatMessage } from '@/storage/conversations/records';
import { changeMessages, findConversation, useChatController } from './chatStore';
import { buildSendToCanvasEvent, lastUserAttachmentNodeIds, messageKey, rewordingOf } from './messageText';
import { answerQuestion, stopGeneration } from './replies/reply';
import { saveConversation } from './saving';

interface Place {
  conversationId: string;
  messages: readonly ChatMessage[];
  index: number;
  message: ChatMessage;
}

function placeOf(key: string): Place | undefined {
  const { currentConversationId, currentMessages: messages } = useChatController.getState();
  const index = messages.findIndex(given => messageKey(given) === key);
  const message = messages[index];
  return currentConversationId && message
    ? { conversationId: currentConversationId, messages, index, message }
    : undefined;
}

/** Deletes a message. A reply that is still being written is stopped. The notice takes a slip of the hand back. */
export function deleteMessage(key: string): void {
  if (useChatController.getState().reply?.key === key) stopGeneration();
  const place = placeOf(key);
  if (!place) return;
  const { conversationId, index, message, messages: before } = place;
  const change = (make: Parameters<typeof changeMessages>[1]) => {
    changeMessages(conversationId, make);
    void saveConversation(conversationId);
  };
  change(messages => messages.filter(given => messageKey(given) !== key));
  function restore() {
    const earlier = new Set(before.slice(0, index).map(messageKey));
    change(messages =>
      messages.toSpliced(messages.findLastIndex(given => earlier.has(messageKey(given))) + 1, 0, message),
    );
  }
  toast.success('已删除', { duration: 8000, wayOut: { label: '撤销', go: restore } });
}

/** Makes a text node of a message, linked to the nodes that its question was about. */
export function sendMessageToCanvas(key: string): void {
  const place = placeOf(key);
  if (!place) return;
  const { message, messages, index } = place;
  const sourceIds = lastUserAttachmentNodeIds(messages, index);
  const event = buildSendToCanvasEvent(message.role, message.content, sourceIds);
  if (event) sendWindowEvent(event.name, event.detail);
}

/** The answer to the question before these messages. One that failed or was stopped may have none: the next one follows it. */
function answerAmong(after: readonly ChatMessage[]): ChatMessage | undefined {
  const next = after.find(({ role }) => role !== 'system');
  return next?.role === 'assistant' ? next : undefined;
}

/**
 * Whether a question may be asked again. The user must agree, as the new answer replaces everything after the question.
 */
async function mayAskAgain({ messages }: Place, question: number): Promise<boolean> {
  if (useChatController.getState().reply) {
    toast.info('请等当前回答结束，或先停止它');
    return false;
  }
  const after = messages.slice(question + 1);
  if (!(await mayOrderAgain(after.map(({ errorDetail }) => errorDetail).join('\n')))) return false;
  const answer = answerAmong(after);
  const later = after.filter(message => message.role !== 'system' && message !== answer);
  if (later.length === 0) return true;
  return confirmDialog({
    title: '重新提问',
    message: `新的回答会取代这条提问之后的全部内容，其中有 ${later.length} 条后续消息。`,
    confirmLabel: '继续',
  });
}

/** The new words of questions that were asked in vain, by their keys: the notice's 重试 asks in them. */
const unanswered = new Map<string, { text: string; former: string }>();

/** Asks the question of a reply or of a failure again. Answers false when the user declines. */
export async function regenerateMessage(key: string): Promise<boolean> {
  const place = placeOf(key);
  const failed = place?.message.questionKey;
  const reworded = failed && unanswered.get(failed);
  if (reworded) return resendMessage(failed, reworded.text);
  const question = failed
    ? place.messages.findIndex(message => messageKey(message) === failed)
    : (place?.messages.slice(0, place.index + 1).findLastIndex(({ role }) => role === 'user') ?? -1);
  const asked = place?.messages[question];
  if (!place || !asked) {
    toast.info('这条回答的提问已删除，请重新发送');
    return false;
  }
  if (!(await mayAskAgain(place, question))) return false;
  unanswered.delete(messageKey(asked));
  void answerQuestion(place.conversationId, messageKey(asked));
  return true;
}

/** Asks a question again in other words, with the same attachments. Answers false when the user declines. */
export async function resendMessage(key: string, text: string): Promise<boolean> {
  const place = placeOf(key);
  if (!place || !(await mayAskAgain(place, place.index))) return false;
  const { conversationId, message, messages: before, index } = place;
  const ask = (content: string) =>
    changeMessages(conversationId, messages =>
      messages.map(given => (messageKey(given) === key ? { ...given, content } : given)),
    );
  const answer = answerAmong(before.slice(index + 1));
  ask(text);
  const attempt = { text, former: unanswered.get(key)?.former ?? message.content };
  unanswered.set(key, attempt);
  void answerQuestion(conversationId, key).then(() => {
    if (unanswered.get(key) !== attempt) return;
    const now = findConversation(conversationId)?.messages ?? [];
    if (!answer || !now.map(messageKey).includes(messageKey(answer))) return void unanswered.delete(key);
    // Nothing has arrived, and the earlier answer belongs to the earlier words. The new ones wait in the editor.
    ask(attempt.former);
    drafts.write(rewordingOf(key), text);
    void saveConversation(conversationId);
  });
  return true;
}
