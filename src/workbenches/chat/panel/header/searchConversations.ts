import { escapeRegExp } from '@/common/texts';
import type { ListedConversation } from '@/storage/conversations/records';

/** A marked range of a text: the first character, and the one behind the last. */
export type MarkedRange = [start: number, end: number];

export interface ConversationHit {
  conversation: ListedConversation;
  updatedAt: number;
  /** The found ranges of the title; none when only the messages match. */
  ranges: MarkedRange[];
}

/**
 * Finds the conversations with the text in their title or messages, ignoring letter case. An empty search finds all.
 */
export function searchConversations(
  conversations: readonly ListedConversation[],
  search: string,
): ConversationHit[] {
  const wanted = escapeRegExp(search.trim());
  const hitOf = (conversation: ListedConversation, ranges: MarkedRange[]): ConversationHit => ({
    conversation,
    updatedAt: conversation.updatedAt,
    ranges,
  });
  if (!wanted) return conversations.map(conversation => hitOf(conversation, []));
  const inContent = new RegExp(wanted, 'iu');
  return conversations.flatMap(conversation => {
    const ranges = [...conversation.title.matchAll(new RegExp(wanted, 'giu'))].map(
      ({ index, 0: found }): MarkedRange => [index, index + found.length],
    );
    const isHit = ranges.length > 0 || conversation.messages?.some(({ content }) => inContent.test(content));
    return isHit ? hitOf(conversation, ranges) : [];
  });
}
