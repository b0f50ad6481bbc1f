import type { FrameRate } from './frames';
import type { MediaTime } from './time';

export type ExportFormat = 'mp4' | 'webm' | 'mp3';
export type ExportQuality = 'low' | 'medium' | 'high' | 'very_high';

export interface ExportOptions {
  format: ExportFormat;
  quality: ExportQuality;
  /** The project's rate when absent. */
  fps?: FrameRate;
  includeAudio: boolean;
  /** The picture at this time becomes the first frame. */
  coverTime?: MediaTime;
  /** Becomes the first frame, and wins over `coverTime`. */
  coverImage?: Blob;
}

export type ExportResult =
  /** The file is a blob, not bytes in memory: a long film wouldn't fit. */
  | { success: true; buffer: Blob }
  | { success: false; cancelled: true; error?: undefined }
  | { success: false; cancelled?: false; error: string };

export interface ExportState {
  isExporting: boolean;
  /** From 0 to 1. */
  progress: number;
  result: ExportResult | null;
}

export function isAudioOnlyFormat({ format }: { format: ExportFormat }): boolean {
  return format === 'mp3';
}

export type SnapshotResult =
  { success: true; blob: Blob; filename: string } | { success: false; error: string };
