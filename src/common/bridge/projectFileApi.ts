import type { HostResult, ResultWith } from '../results';

/** Why a project's file is left as it is: another computer has written it since. */
export const projectFileChanged = 'File changed';

/** How the browser edition's failed saves into the cloud begin. */
export const cloudSaveFailed = '云端保存项目失败';

export interface ProjectFileEntry {
  id: string;
  /** Milliseconds since the epoch. */
  lastModified: number;
}

/** A conversation without what was said in it. */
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
    /** `content` is a JSON text, or its UTF-8 bytes, which travel without being written out once more. */
    saveProjectFile(project: {
      projectId: string;
      content: string | Uint8Array;
      rootPath: string;
      /** Browser edition: false leaves the locally recorded revision as it is. */
      writable?: boolean;
      /** Browser edition: the hash of the project's cover. */
      thumbnailHash?: string | null;
      /** Desktop: fails with "File changed" when another version than this one lies there. */
      version?: string;
    }): Promise<ResultWith<{ path: string; version?: string }>>;
    /** Fails with "File not found" when there is none. */
    readProjectFile(project: {
      projectId: string;
      rootPath: string;
      /** Browser edition: the page's next save is based on the revision that is read. */
      adoptRev?: boolean;
      /** Browser edition: the revision that is read is also recorded as the local one. */
      writable?: boolean;
      /** Desktop: no data come when the file is still this version. */
      version?: string;
    }): Promise<ResultWith<{ data: string; version?: string }>>;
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
