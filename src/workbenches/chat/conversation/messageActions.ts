import { sendWindowEvent } from '@/common/windowEvents';
import { useChatController } from './chatStore';
import { buildSendToCanvasEvent, lastUserAttachmentNodeIds, messageKey } from './messageText';

/** Makes a text node of a message, linked to the nodes that its question was about. */
export function sendMessageToCanvas(key: string): void {
  const { currentMessages } = useChatController.getState();
  const index = currentMessages.findIndex(message => messageKey(message) === key);
  const message = currentMessages[index];
  if (!message) return;
  const sourceIds = lastUserAttachmentNodeIds(currentMessages, index);
  const event = buildSendToCanvasEvent(message.role, message.content, sourceIds);
  if (event) sendWindowEvent(event.name, event.detail);
}
