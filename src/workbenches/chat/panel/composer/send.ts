import { errorMessage } from '@/common/errors';
import { getModelFileCapabilities } from '@/generation/catalogue/textModels/fileCapabilities';
import { toast } from '@/kit/dialogs/toast';
import { travelByName } from '../../conversation/attachments/travel';
import { currentChatModel } from '../../conversation/chatModel';
import { useChatController } from '../../conversation/chatStore';
import { sendMessage } from '../../conversation/replies/sendMessage';
import { composeMessage, type PendingFile } from './composeMessage';
import { setComposerText, showProblem, useComposer } from './composerStore';
import { bytesFor, filesAreRead } from './files';
import { type ChatMention, canvasItemToMention, isSentWhole, resolveMentionUrl } from './mentions';
import { currentReferenceItems } from './references';

/** The user's mentions, then the console's references. */
export function allMentions(): ChatMention[] {
  const { mentions, takesReferences } = useComposer.getState();
  if (!takesReferences) return [...mentions];
  const isMentioned = (id: string) => mentions.some(mention => mention.id === id);
  const references = currentReferenceItems().filter(({ id }) => !isMentioned(id));
  return [...mentions, ...references.map(canvasItemToMention)];
}

const supportsOf = (modelId: string) => getModelFileCapabilities(modelId).supports;

/**
 * The ids of files and mentions of which only the name is sent. Files are counted before mentions, in sending order.
 */
export function sentByName(
  files: readonly PendingFile[],
  mentions: readonly ChatMention[],
  modelId: string,
): Set<string> {
  const supports = supportsOf(modelId);
  const whole = mentions.filter(mention => isSentWhole(mention, supports));
  const travelling = [
    ...files.map(({ id, type, file }) => ({ id, fileType: type, name: file.name, size: file.size })),
    ...whole.map(({ id, mediaKind, name }) => ({
      id,
      fileType: mediaKind === 'text' ? ('document' as const) : mediaKind,
      name,
    })),
  ];
  const byName = travelByName(travelling, modelId);
  const named = mentions.filter(mention => mention.mediaKind !== 'text' && !whole.includes(mention));
  return new Set([...travelling.filter((_, index) => byName[index]), ...named].map(({ id }) => id));
}

async function withUrl(mention: ChatMention, modelId: string): Promise<ChatMention> {
  if (!isSentWhole(mention, supportsOf(modelId))) return mention;
  const resolvedUrl = await resolveMentionUrl(mention.mediaUrl, mention.mediaKind);
  if (!resolvedUrl) toast.warning(`「${mention.name}」读取失败，只发送了它的名称`);
  return { ...mention, resolvedUrl };
}

/** Makes a question of the composer's content; nothing when there is nothing to ask. */
async function compose() {
  const modelId = currentChatModel();
  const given = allMentions();
  const mentions = await Promise.all(given.map(mention => withUrl(mention, modelId)));
  await filesAreRead();
  const { text, files } = useComposer.getState();
  const byName = sentByName(files, mentions, modelId);
  const read = await Promise.all(
    files.map(async file => ({ ...file, url: byName.has(file.id) ? '' : await bytesFor(file, modelId) })),
  );
  const message = composeMessage({ text, mentions, files: read, supports: supportsOf(modelId) });
  return message && { ...message, mentions: given, files };
}

/** Sends the composer's question as soon as its media are read. Does nothing while a reply is written. */
export async function sendComposerMessage(): Promise<void> {
  const { reply, currentConversationId } = useChatController.getState();
  if (reply || useComposer.getState().isSending) return;
  useComposer.setState({ isSending: true });
  try {
    const message = await compose();
    const now = useChatController.getState();
    // The user has opened another conversation, for which the question isn't meant.
    if (!message || now.reply || now.currentConversationId !== currentConversationId) return;
    void sendMessage(message.text, message.attachments[0], message.attachments);
    // Files and mentions that were added in the meantime belong to the next question.
    useComposer.setState(({ mentions, files }) => ({
      mentions: mentions.filter(mention => !message.mentions.includes(mention)),
      files: files.filter(file => !message.files.includes(file)),
    }));
    setComposerText('');
  } catch (error) {
    showProblem(errorMessage(error));
  } finally {
    useComposer.setState({ isSending: false });
  }
}
