export type MediaType = 'video' | 'image' | 'audio';

export interface MediaAsset {
  id: string;
  name: string;
  type: MediaType;
  file: File;
  /** An object address of the file, revoked when the asset is removed. */
  url: string;
  thumbnailUrl?: string;
  width?: number;
  height?: number;
  /** In seconds. */
  duration?: number;
  /** Frames per second. Whole in older records, also for a broadcast rate. */
  fps?: number;
  /** Absent in older records, where the sound has to be tried. */
  hasAudio?: boolean;
  /** Made by the editor itself, like a reversed copy. The media panel doesn't list it. */
  ephemeral?: boolean;
}

/** An asset before it was added to a project. */
export type MediaAssetDraft = Omit<MediaAsset, 'id'>;

/** 0 when no video tells its rate. A reversed copy doesn't count: its shortened first and last frames raise its average. */
export function highestVideoFps(assets: readonly MediaAssetDraft[]): number {
  return Math.max(
    0,
    ...assets.map(({ type, fps = 0, ephemeral }) => (type === 'video' && !ephemeral ? fps : 0)),
  );
}
