import { downloadBlob } from '@/common/downloadBlob';
import type { ChatMessage } from '@/storage/conversations/records';
import { useChatController } from './chatStore';
import { replyParts } from './messageText';

function asText(message: ChatMessage): string {
  const { role, content, timestamp } = message;
  const said = role === 'assistant' ? replyParts(message).answer : content;
  return `[${role.toUpperCase()}] ${new Date(timestamp).toLocaleString('zh-CN')}\n${said}`;
}

/** Downloads the current conversation as a text file, without the model's reasoning. */
export function exportConversation(): void {
  const text = useChatController.getState().currentMessages.map(asText).join('\n\n');
  const time = new Date().toLocaleString('zh-CN').replace(/[/:]/g, '-');
  void downloadBlob(new Blob([text], { type: 'text/plain;charset=utf-8' }), `AI对话_${time}.txt`);
}
