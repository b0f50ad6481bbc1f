import { extensionOf } from '@/common/mediaTypes';
import { getModelFileCapabilities } from '@/generation/catalogue/textModels/fileCapabilities';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { resolveTextProtocol } from '@/models/text/catalogue/models';
import { maxInlineBytes } from '@/models/text/content/attachments';
import type { ChatAttachment } from '@/storage/conversations/records';

/** What is known of a file that the user is about to send. */
export interface TravellingFile {
  fileType: ChatAttachment['fileType'];
  name: string;
  /** In bytes. */
  size?: number;
}

/** The strictest gateway takes 20 MB in all, and the words need some of it. */
const requestChars = 18_000_000;

/** Pictures are shrunk; hardly any is larger then. */
export const usualPictureBytes = 1_500_000;

/** How many characters the bytes of a file are in a request. */
const charsOf = (bytes: number) => Math.ceil(bytes / 3) * 4;

/** A request's room for files. Whoever asks first is served first. */
export function createRequestRoom() {
  let left = requestChars;
  return {
    take(chars: number): boolean {
      if (chars > left) return false;
      left -= chars;
      return true;
    },
  };
}

/** Whether the model can see a picture, and its protocol has a place for any other file. */
export function canCarry({ fileType, name, size = 0 }: TravellingFile, modelId: string): boolean {
  if (fileType === 'image') return getModelFileCapabilities(modelId).supports.image;
  if (size > maxInlineBytes) return false;
  const { api } = resolveTextProtocol(getCurrentTextModelCatalog(), modelId);
  if (fileType === 'document' || api === 'gemini') return true;
  return api === 'openai-chat' && fileType === 'audio' && ['mp3', 'wav'].includes(extensionOf(name));
}

/**
 * Which of these files reach the model by their names only, in their order: what its protocol can't carry, what is too
 * large, and the first of them when they are too large together. Whoever shows them says so before they are sent.
 */
export function travelByName(files: readonly TravellingFile[], modelId: string): boolean[] {
  const room = createRequestRoom();
  const bytesOf = ({ fileType, size = usualPictureBytes }: TravellingFile) =>
    fileType === 'image' ? Math.min(size, usualPictureBytes) : size;
  return files
    .toReversed()
    .map(file => !(canCarry(file, modelId) && room.take(charsOf(bytesOf(file)))))
    .toReversed();
}
