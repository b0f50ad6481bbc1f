import { extensionOf } from '@/common/mediaTypes';
import { getModelFileCapabilities } from '@/generation/catalogue/textModels/fileCapabilities';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { resolveTextProtocol } from '@/models/text/catalogue/models';
import { maxInlineBytes } from '@/models/text/content/attachments';
import type { ChatAttachment } from '@/storage/conversations/records';

/** A file that the user is about to send. */
export interface TravellingFile {
  fileType: ChatAttachment['fileType'];
  name: string;
  /** The file's size in bytes. */
  size?: number;
}

/** The room for files in a request, in characters. The strictest gateway takes 20 MB, part of which the words need. */
const requestChars = 18_000_000;

/** The size that hardly any picture exceeds after it was shrunk. */
export const usualPictureBytes = 1_500_000;

/** The number of characters that a file takes in a request, in base64. */
const charsOf = (bytes: number) => Math.ceil(bytes / 3) * 4;

/** Counts a request's room for files, which is given out in the order of the calls. */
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

/**
 * Whether a request to this model can carry a file: its protocol must have a place for that, and a model must see
 * pictures.
 */
export function canCarry({ fileType, name, size = 0 }: TravellingFile, modelId: string): boolean {
  if (fileType === 'image') return getModelFileCapabilities(modelId).supports.image;
  if (size > maxInlineBytes) return false;
  const { api } = resolveTextProtocol(getCurrentTextModelCatalog(), modelId);
  if (fileType === 'document' || api === 'gemini') return true;
  return api === 'openai-chat' && fileType === 'audio' && ['mp3', 'wav'].includes(extensionOf(name));
}

/**
 * Tells for each file whether only its name reaches the model: the protocol can't carry it, it is too large, or all
 * together are, which affects the first ones. The user must see this before he sends them.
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
