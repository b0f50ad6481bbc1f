import { create } from 'zustand';
import type { ChatAssistant, ChatMessage, ListedConversation } from '@/storage/conversations/records';
import { readParameters, storedAssistants } from './storedSettings';

/** A reply that a model is writing. Its message joins the conversation with its first piece. */
export interface RunningReply {
  /** The key of the reply's message. */
  key: string;
  /** When the question was sent, in ms. */
  since: number;
}

export interface ChatState {
  /**
   * All stored conversations, in no order. The disk is read only once, so this list is always up to date. Only the
   * current conversation is sure to have its messages.
   */
  conversations: readonly ListedConversation[];
  /** The state of reading the conversations from the disk. */
  listing: 'reading' | 'read' | 'failed';
  /** The current conversation; null until the user asks something. */
  currentConversationId: string | null;
  /** The messages of the current conversation. While a reply streams, only its last message is a new object. */
  currentMessages: readonly ChatMessage[];
  reply: RunningReply | undefined;
  currentAssistant: ChatAssistant | null;
  currentMaxTokens: number;
  currentTemperature: number;
  customAssistants: readonly ChatAssistant[];
}

const noMessages: readonly ChatMessage[] = [];

export function emptyChat(): ChatState {
  const { maxTokens, temperature } = readParameters();
  return {
    conversations: [],
    listing: 'reading',
    currentConversationId: null,
    currentMessages: noMessages,
    reply: undefined,
    currentAssistant: null,
    currentMaxTokens: maxTokens,
    currentTemperature: temperature,
    customAssistants: storedAssistants.read(),
  };
}

/** The state of the chat, which lives on while its drawer is closed, and while no project is open. */
export const useChatController = create<ChatState>(emptyChat);

export const findConversation = (id: string | null): ListedConversation | undefined =>
  useChatController.getState().conversations.find(conversation => conversation.id === id);

/** Shows other conversations, or another one as the current. */
export function showConversations(
  change: Partial<Pick<ChatState, 'conversations' | 'currentConversationId'>>,
): void {
  useChatController.setState(state => {
    const { conversations, currentConversationId } = { ...state, ...change };
    const current = conversations.find(({ id }) => id === currentConversationId);
    return {
      conversations,
      // Another tab may have deleted the current conversation. Then the next question begins a new one.
      currentConversationId: current?.id ?? null,
      currentMessages: current?.messages ?? noMessages,
    };
  });
}

/** Changes a conversation in memory; `saveConversation` stores it. A deleted conversation isn't brought back. */
export function changeConversation(
  id: string,
  change: (conversation: ListedConversation) => Partial<ListedConversation>,
): void {
  const { conversations } = useChatController.getState();
  showConversations({
    conversations: conversations.map(conversation =>
      conversation.id === id ? { ...conversation, ...change(conversation) } : conversation,
    ),
  });
}

export const changeMessages = (id: string, change: (messages: ChatMessage[]) => ChatMessage[]): void =>
  changeConversation(id, ({ messages }) => (messages ? { messages: change(messages) } : {}));
