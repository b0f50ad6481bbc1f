export interface MediaProbe {
  durationMs: number;
  /** The size of the film as it is shown, after any rotation. */
  width: number;
  height: number;
  rotation: number;
  /** Whether the film has sound; null when that can't be told. */
  hasAudio: boolean | null;
  videoCodec: string;
  audioCodec: string;
}

export interface ExtractedFrame {
  /** The frame's index in the requested list. */
  index: number;
  tsMs: number;
  /** The frame as a JPEG data URL. */
  dataUrl: string;
  width: number;
  height: number;
}

/** The film's sound. `bytes` is the file's size; `dataUrl` is empty when that is larger than was allowed. */
export interface ExtractedAudio {
  /** The sound as a WAV data URL. */
  dataUrl: string;
  bytes: number;
}

/** All that an analysis needs of one film, from the host's media program or from a player in the page. */
export interface MediaBridge {
  probe(): Promise<MediaProbe>;
  /** The media program's output with the scene scores; null when scene detection didn't run to its end. */
  sceneScoresOutput(): Promise<string | null>;
  extractFrames(
    timesMs: readonly number[],
    options: { scaleMax: number; onProgress?: (done: number, total: number) => void },
  ): Promise<ExtractedFrame[]>;
  /** Answers the film's sound; null without a sound track, and in the browser edition. */
  extractAudio(options: { maxBytes: number }): Promise<ExtractedAudio | null>;
  cancel(): Promise<void>;
  cleanup(): Promise<void>;
}

export interface MediaSource {
  videoUrl: string;
  /** An id that belongs to this run alone. */
  jobId: string;
  signal: AbortSignal;
}

export type CreateMediaBridge = (source: MediaSource) => MediaBridge;
