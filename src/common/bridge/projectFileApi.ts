import type { HostResult, ResultWith } from '../results';

export interface ProjectFileEntry {
  id: string;
  /** Milliseconds since the epoch. */
  lastModified: number;
}

/** What a conversation's file tells without being read in full. */
export interface ConversationListEntry {
  id: string;
  updatedAt: number;
  createdAt: number;
  title: string;
  messageCount: number;
  assistantId: string | null;
}

declare module './api' {
  interface HostApi {
    saveProjectFile(project: {
      projectId: string;
      content: string;
      rootPath: string;
    }): Promise<ResultWith<{ path: string }>>;
    /** Fails with "File not found" when there is none. */
    readProjectFile(project: { projectId: string; rootPath: string }): Promise<ResultWith<{ data: string }>>;
    deleteProjectFile(project: { projectId: string; rootPath: string }): Promise<HostResult>;
    /** In no particular order. */
    listProjectFiles(rootPath: string): Promise<HostResult & { projects: ProjectFileEntry[] }>;
    saveProjectsIndex(index: { content: string; rootPath: string }): Promise<ResultWith<{ path: string }>>;
    readProjectsIndex(rootPath: string): Promise<ResultWith<{ data: string }>>;

    saveConversationFile(conversation: {
      conversationId: string;
      content: string;
    }): Promise<ResultWith<{ path: string }>>;
    readConversationFile(conversationId: string): Promise<ResultWith<{ data: string }>>;
    deleteConversationFile(conversationId: string): Promise<HostResult>;
    /** Newest first. */
    getAllConversations(): Promise<HostResult & { conversations: ConversationListEntry[] }>;
  }
}
