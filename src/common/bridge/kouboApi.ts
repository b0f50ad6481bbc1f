import type { HostResult } from '../results';
import type { MediaJobAnswer, TimeRange } from './mediaOpsApi';

export interface KouboComposeOverlay extends TimeRange {
  /** A file's path or `asset:` address. */
  filePath: string;
  isImage: boolean;
  /** Pixels, or a percentage of the frame. The height may be "auto". */
  x: string;
  y: string;
  width: string;
  height: string;
  opacity: number;
}

/** What a talking-head film is composed of. Times are seconds. */
export interface KouboComposeRequest {
  /** Names the file and the progress. */
  nodeId: string;
  /** The file of the speaking presenter: its path or `asset:` address. */
  videoPath: string;
  rootPath: string;
  /** Cut off at both ends. */
  trimStart: number;
  trimEnd: number;
  /** The film ends with its voice; 0 when its length isn't known. */
  audioSec?: number;
  subtitles: (TimeRange & { text: string })[];
  subtitleStyleId: string;
  subtitleColor?: string;
  /** In the order in which they are drawn. */
  overlays: KouboComposeOverlay[];
  outputWidth: number;
  outputHeight: number;
}

declare module './api' {
  interface HostApi {
    composeKoubo(request: KouboComposeRequest): Promise<MediaJobAnswer<{ outputPath: string }>>;
    /** Ends what composes the node's film; nothing when that has ended. */
    cancelKouboCompose(nodeId: string): Promise<HostResult>;
    onKouboComposeProgress(listener: (progress: { nodeId: string; percent: number }) => void): () => void;
  }
}
