export type MediaKind = 'image' | 'video' | 'audio';

export type OriginalityOrigin = 'generated' | 'external';

/** How a medium came onto the canvas, in the order in which the user reads them. */
export const originalityChannels = [
  'generate',
  'upload',
  'paste',
  'drag',
  'asset-library',
  'plaza',
  'cross-project',
  'local-edit',
] as const;

export type OriginalityChannel = (typeof originalityChannels)[number];

/** Where a node's medium came from. Copies of a node carry its record, so that they count once. */
export interface NodeOriginality {
  origin: OriginalityOrigin;
  kind: MediaKind;
  channel: OriginalityChannel;
  /** The ledger entry that the medium counts under. A bare "n:" stands for the node that holds the record. */
  ledgerKey: string;
  /** A local edit that was copied to another project, which gives it another channel. */
  isEdit?: boolean;
}

export interface LedgerEntry {
  origin: OriginalityOrigin;
  kind: MediaKind;
  channel: OriginalityChannel;
  /** When the entry was made. */
  at: number;
}

/** Every medium that ever was on a project's canvas. Entries are never removed, so deleting can't raise the share. */
export interface OriginalityLedger {
  version: 1;
  /** The project's system id. */
  systemId: string;
  /** The account that made the ledger. */
  createdByApiId?: number;
  /** Set when the project held media before it had a ledger: the figures include what was found then. */
  backfilledAt?: number;
  entries: Record<string, LedgerEntry>;
}

export const channelLabels: Record<OriginalityChannel, string> = {
  generate: '画布生成',
  upload: '上传',
  paste: '粘贴',
  drag: '拖入',
  'asset-library': '资产库',
  plaza: '创作广场',
  'cross-project': '跨项目搬运',
  'local-edit': '本地编辑派生',
};

export type OriginalityGroup = 'generated' | 'external' | 'derived';

export const originalityGroupLabels: Record<OriginalityGroup, string> = {
  generated: '内部生成',
  external: '外部导入',
  derived: '不计入',
};
