import type { ConversationListEntry } from './bridge/projectFileApi';

type Stored = Partial<ConversationListEntry> & { messages?: unknown[]; assistant?: { id?: string } };

/** What lists show of a stored conversation, by its JSON text. Nothing when that is damaged. */
export function describeConversation(
  id: string,
  text: string,
  { modified, created } = { modified: 0, created: 0 },
): ConversationListEntry | undefined {
  try {
    const stored: Stored = JSON.parse(text);
    return {
      id: stored.id || id,
      updatedAt: stored.updatedAt || modified,
      createdAt: stored.createdAt || created,
      title: stored.title || '未命名对话',
      messageCount: stored.messages?.length || 0,
      assistantId: stored.assistantId || stored.assistant?.id || null,
    };
  } catch {
    return undefined;
  }
}
