export interface MediaProbe {
  durationMs: number;
  /** Of the picture as it is shown: already turned. */
  width: number;
  height: number;
  rotation: number;
  /** Null when it can't be told. */
  hasAudio: boolean | null;
  videoCodec: string;
  audioCodec: string;
}

export interface ExtractedFrame {
  /** Its place in the list that was asked for, from 0. */
  index: number;
  tsMs: number;
  /** JPEG */
  dataUrl: string;
  width: number;
  height: number;
}

/** `bytes` is the file's size; the address is empty when that is more than was allowed. */
export interface ExtractedAudio {
  /** WAV */
  dataUrl: string;
  bytes: number;
}

/** All that an analysis needs of one film, from the host's media program or from a player in the page. */
export interface MediaBridge {
  probe(): Promise<MediaProbe>;
  /** What the media program printed of scene scores; null where no scene detection ran to its end. */
  sceneScoresOutput(): Promise<string | null>;
  extractFrames(
    timesMs: readonly number[],
    options: { scaleMax: number; onProgress?: (done: number, total: number) => void },
  ): Promise<ExtractedFrame[]>;
  /** Null without a sound track, and in the browser edition. */
  extractAudio(options: { maxBytes: number }): Promise<ExtractedAudio | null>;
  cancel(): Promise<void>;
  cleanup(): Promise<void>;
}

export interface MediaSource {
  videoUrl: string;
  /** Of this run alone. */
  jobId: string;
  signal: AbortSignal;
}

export type CreateMediaBridge = (source: MediaSource) => MediaBridge;
