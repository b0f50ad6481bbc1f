export interface ChatAttachment {
  type: 'image' | 'file';
  /** Empty for a file that travels by name only. */
  url: string;
  name: string;
  fileType: 'image' | 'video' | 'audio' | 'document';
  /** The canvas node that it came from. */
  nodeId?: string;
  /** Missing in older conversations. */
  load?: AttachmentLoad;
}

/** The room that an attachment takes in a request: the letters of a text, or the characters of any other file's data. */
export type AttachmentLoad = { letters: number } | { characters: number };

export interface ChatMessage {
  /** Missing in older conversations. */
  id?: string;
  /** "system" marks a notice in the thread, not the system prompt. */
  role: 'user' | 'assistant' | 'system';
  content: string;
  timestamp: number;
  model?: string;
  /** The first attachment, for readers that know only one. */
  attachment?: ChatAttachment;
  attachments?: ChatAttachment[];
  /** The user stopped the reply. */
  stopped?: boolean;
  errorDetail?: string;
  /** Given for notices: the question whose answer failed. */
  questionKey?: string;
}

export interface ChatAssistant {
  id: string;
  name: string;
  /** An emoji or a data URL. */
  icon: string;
  description: string;
  systemPrompt: string;
  category: string;
  isCustom?: boolean;
  settings?: { maxTokens: number; temperature: number };
}

/** A stored conversation whose messages may not have been read yet. */
export type ListedConversation = Omit<ChatConversation, 'messages'> &
  Partial<Pick<ChatConversation, 'messages'>>;

export interface ChatConversation {
  id: string;
  title: string;
  /** The user has typed the title, so it stays. */
  isTitled?: true;
  messages: ChatMessage[];
  createdAt: number;
  updatedAt: number;
  /** A copy of the assistant with which it was held. */
  assistant?: ChatAssistant;
  assistantId: string | null;
}
