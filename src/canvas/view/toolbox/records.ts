import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import type { StoredToolboxContent, ToolboxRecord } from '@/storage/collections/toolboxStore';

export interface ToolboxContent extends StoredToolboxContent {
  nodes: CanvasNode[];
  connections: CanvasConnection[];
}

export const contentOf = ({ content }: ToolboxRecord) => content as ToolboxContent;

export type CoverChoice =
  { kind: 'keep' } | { kind: 'none' } | { kind: 'url'; url: string } | { kind: 'file'; file: File };

export interface PickableImage {
  id: string;
  name: string;
  url: string;
  /** By these it is found too. */
  prompt?: string;
  pinyinPrefix?: string;
}
