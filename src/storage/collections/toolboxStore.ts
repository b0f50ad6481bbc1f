import { getToolboxDB, storePersistence } from './databases';
import { createPersistentCollection } from './persistentCollection';

export interface ToolboxMeta {
  name: string;
  description: string;
  notes: string;
  tags: string[];
  /** An asset URL. */
  coverUrl?: string;
}

/** A group without parent, all that lies in it, and the connections between those. The canvas knows their shape. */
export interface StoredToolboxContent {
  rootGroupId: string;
  nodes: unknown[];
  connections: unknown[];
}

/** A group that was saved to be used again in any project. */
export interface ToolboxRecord extends ToolboxMeta {
  id: string;
  schemaVersion: 1;
  content: StoredToolboxContent;
  createdAt: number;
  updatedAt: number;
}

const persistence = storePersistence<ToolboxRecord>(getToolboxDB, 'toolboxes');

export const toolboxStore = createPersistentCollection<ToolboxRecord>({
  tag: 'toolboxes',
  persistence,
  shared: { channel: 'tavrel-toolboxes', persistence },
  failureMessage: '工具箱保存到本地失败',
  rollsBack: true,
});
