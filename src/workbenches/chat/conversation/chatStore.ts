import { create } from 'zustand';
import type { ChatAssistant, ChatMessage, ListedConversation } from '@/storage/conversations/records';
import { readParameters, storedAssistants } from './storedSettings';

/** A reply that a model is writing. Its message joins the conversation with its first piece. */
export interface RunningReply {
  /** The key that its message has, or will have. */
  key: string;
  /** When the question was sent, in ms. */
  since: number;
}

export interface ChatState {
  /** All that are stored, in no order, and what is true of them: the disk is read once. The current one is whole. */
  conversations: readonly ListedConversation[];
  /** How far the disk has been read for them. */
  listing: 'reading' | 'read' | 'failed';
  /** Null until something is asked. */
  currentConversationId: string | null;
  /** Those of the current conversation. While a reply streams, only its last message is a new object. */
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

/** The chat of this page. It goes on while its drawer is closed, and while no project is open. */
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
      // Another tab may have deleted it: the next question begins a new one.
      currentConversationId: current?.id ?? null,
      currentMessages: current?.messages ?? noMessages,
    };
  });
}

/** Changes a conversation on the screen; `saveConversation` stores it. One that was deleted stays away. */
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
