import { extensionOf } from '@/common/mediaTypes';
import { getModelFileCapabilities } from '@/generation/catalogue/textModels/fileCapabilities';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { resolveTextProtocol } from '@/models/text/catalogue/models';
import { longestExcerpt, maxInlineBytes, textLength } from '@/models/text/content/attachments';
import type { AttachmentLoad, ChatAttachment } from '@/storage/conversations/records';

/** A file that the user is about to send. */
export interface TravellingFile {
  fileType: ChatAttachment['fileType'];
  name: string;
  /** The file's size in bytes. */
  size?: number;
  /** Counts before the size. */
  load?: AttachmentLoad;
}

/** How much of a file reaches the model. */
export type Travel = 'whole' | 'beginning' | 'name';

/** The room for files in a request, in characters. The strictest gateway takes 20 MB, part of which the words need. */
const requestChars = 18_000_000;

/** The room for texts. Every question sends them again, and more of them leave a model no room to answer. */
const requestLetters = 100_000;

/** The size that hardly any picture exceeds after it was shrunk. */
export const usualPictureBytes = 1_500_000;

/** The number of characters that a file takes in a request, in base64. */
const charsOf = (bytes: number) => Math.ceil(bytes / 3) * 4;

export function loadOf(attachment: Pick<ChatAttachment, 'url' | 'name'>): AttachmentLoad {
  const letters = textLength(attachment);
  return letters === undefined ? { characters: attachment.url.length } : { letters };
}

/** Gives out a request's room for files, in the order of the calls. */
export function createRequestRoom() {
  let [characters, letters] = [requestChars, requestLetters];
  return {
    take(load: AttachmentLoad): Travel {
      if ('characters' in load) {
        if (load.characters > characters) return 'name';
        characters -= load.characters;
        return 'whole';
      }
      const sent = Math.min(load.letters, longestExcerpt);
      if (sent > letters) return 'name';
      letters -= sent;
      return sent < load.letters ? 'beginning' : 'whole';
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
 * Tells for each file, the oldest first, how much of it reaches the model. Where there is no room for all, the first ones
 * go by their names. The user must see this before he sends them.
 */
export function travelOf(files: readonly TravellingFile[], modelId: string): Travel[] {
  const room = createRequestRoom();
  const bytesOf = ({ fileType, size = usualPictureBytes }: TravellingFile) =>
    fileType === 'image' ? Math.min(size, usualPictureBytes) : size;
  return files
    .toReversed()
    .map(file =>
      canCarry(file, modelId) ? room.take(file.load ?? { characters: charsOf(bytesOf(file)) }) : 'name',
    )
    .toReversed();
}
