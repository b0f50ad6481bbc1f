export type HostMediaKind = 'image' | 'video' | 'audio';

export interface HostMediaItem {
  name: string;
  kind: HostMediaKind;
  /** A small picture as a `data:` address. */
  thumbnail?: string;
}

export interface LibraryMediaItem extends HostMediaItem {
  id: string;
  createdAt: number;
}

export interface HostCanvasItem extends HostMediaItem {
  nodeId: string;
  durationMs?: number;
}

export interface FetchedMedia {
  bytes: ArrayBuffer;
  mimeType: string;
  filename: string;
}

/** A file of any size crosses the port as a Blob, which is neither read nor copied on the way. */
export type FileBytes = ArrayBuffer | Blob;

export interface ExportDeliveryRequest {
  bytes: FileBytes;
  filename: string;
  mimeType: string;
  durationMs?: number;
  destinations: { canvas: boolean; devicePath?: string };
}

export interface CutDeliveryResult {
  ok: boolean;
  /** Where the file lies on the device. */
  path?: string;
  /** For the user, on failure. */
  warning?: string;
  errorCode?: 'CANVAS_NOT_WIRED' | 'PERSIST_FAILED' | 'PLACE_FAILED' | 'DEVICE_WRITE_FAILED';
}

/** A member for each destination that was asked for. */
export interface ExportDeliveryResult {
  canvas?: CutDeliveryResult;
  device?: CutDeliveryResult;
}

export interface CloseDecision {
  confirmed: boolean;
  /** False when the last edits aren't known to be stored. */
  saved?: boolean;
}

export interface HostSound {
  id: number;
  name: string;
  username: string;
  previewUrl?: string;
  downloadUrl?: string;
  /** In seconds. */
  duration: number;
  tags: string[];
  license: string;
}

/** In seconds from the start of the audio. */
export interface TranscriptSegment {
  text: string;
  start: number;
  end: number;
}

type Nothing = Record<string, never>;

/** What the page can ask of the studio. */
export interface BridgeMethods {
  'ui.toast'(params: { type: 'success' | 'error' | 'info' | 'warning'; message: string }): void;
  'ui.confirm'(params: {
    title?: string;
    message: string;
    confirmText?: string;
    cancelText?: string;
    danger?: boolean;
  }): boolean;
  'telemetry.op'(params: { featureKey: string; action: string; ok: boolean }): void;
  'error.report'(params: { source: string; message: string; stack?: string }): void;
  'workbench.close'(params: { requestId: number } & CloseDecision): void;
  'sounds.search'(params: { query: string; page: number }): {
    results: HostSound[];
    next: number | null;
    count: number;
    notice?: string;
  };
  'assets.list'(params: { kind?: HostMediaKind }): { assets: LibraryMediaItem[] };
  'assets.fetch'(params: { id: string }): FetchedMedia;
  'canvas.listMedia'(params: Nothing): { items: HostCanvasItem[] };
  'canvas.fetch'(params: { nodeId: string }): FetchedMedia;
  /** No path when the user cancelled. */
  'export.pickSavePath'(params: { filename: string; extension: string }): { path: string | null };
  'export.deliver'(params: ExportDeliveryRequest): ExportDeliveryResult;
  transcribe(params: FetchedMedia): { segments: TranscriptSegment[] };
  'jianying.getRoot'(params: Nothing): { supported: boolean; root: string | null };
  'jianying.pickRoot'(params: { purpose: 'jianying' | 'saveAs' }): { root: string | null };
  'jianying.begin'(params: { root: string; draftName: string }): {
    token: string;
    draftDir: string;
    sep: string;
  };
  'jianying.putFile'(params: { token: string; relPath: string; bytes: FileBytes }): void;
  'jianying.commit'(params: { token: string; draftContent: string; draftMeta: string }): { path: string };
  'jianying.abort'(params: { token: string }): void;
  'jianying.reveal'(params: { path: string }): void;
}

export type BridgeMethod = keyof BridgeMethods;
export type BridgeParams<Method extends BridgeMethod> = Parameters<BridgeMethods[Method]>[0];
export type BridgeResult<Method extends BridgeMethod> = ReturnType<BridgeMethods[Method]>;

export interface HostTheme {
  /** Custom properties by their names, dashes included. */
  tokens: Record<string, string>;
  rootFontSizePx: number;
}

/** What the studio tells the page. */
export interface BridgeEvents {
  /** Who only wants all to be stored, as a copy of the project does, waits longer and is never refused. */
  'close.request': { requestId: number; savesOnly?: boolean };
  'export.request': undefined;
  'theme.change': HostTheme;
  'canvas.import': { items: HostCanvasItem[] };
}
