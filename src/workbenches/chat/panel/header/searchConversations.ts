import type { ListedConversation } from '@/storage/conversations/records';

/** Where a text is marked: from a character up to, but not including, another. */
export type MarkedRange = [start: number, end: number];

export interface ConversationHit {
  conversation: ListedConversation;
  updatedAt: number;
  /** What the search found in the title; none when it found something in the messages only. */
  ranges: MarkedRange[];
}

/** The conversations whose title or messages hold the text, in any letter case. An empty search finds them all. */
export function searchConversations(
  conversations: readonly ListedConversation[],
  search: string,
): ConversationHit[] {
  const wanted = search.trim().replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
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
