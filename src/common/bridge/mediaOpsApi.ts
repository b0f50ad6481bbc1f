import type { HostResult, ResultWith } from '../results';

export const transcodeFormats = ['mp4-h264', 'mp4-h265', 'mov', 'webm-vp9', 'gif'] as const;
export type TranscodeFormat = (typeof transcodeFormats)[number];
export type TranscodeQuality = 'high' | 'medium' | 'low';

/** By its address where that is a file of this machine; after an answer with `needsBytes`, by its bytes. */
export interface VideoInput {
  videoUrl?: string;
  videoData?: Uint8Array;
}

/** A plain name in the videos' folder of the storage root. */
export interface VideoOutput {
  rootPath: string;
  filename: string;
}

export interface TranscodeRequest extends VideoInput {
  jobId: string;
  format: TranscodeFormat;
  /** Only for the percentages of the progress. */
  durationSeconds?: number;
  width?: number;
  height?: number;
  fps?: number;
  quality?: TranscodeQuality;
  keepAudio?: boolean;
  output: VideoOutput;
}

export interface TranscodeProgress {
  jobId: string;
  percent: number | null;
  seconds: number;
}

export const mergeLimits = {
  maxClips: 8,
  maxTotalBytes: 256 * 1024 * 1024,
  maxWidth: 4096,
  maxHeight: 4096,
  maxPixels: 4096 * 2160,
  maxFps: 60,
  maxOutputBytes: 256 * 1024 * 1024,
};

/** The `error` of a job that wants the sound of a video without any. */
export const noAudioTrack = 'NO_AUDIO_TRACK';

export type MediaJobAnswer<Payload extends object> = ResultWith<Payload> & {
  needsBytes?: boolean;
  cancelled?: boolean;
};

declare module './api' {
  interface HostApi {
    transcodeVideo(request: TranscodeRequest): Promise<MediaJobAnswer<{ path: string }>>;
    cancelVideoTranscode(jobId: string): Promise<HostResult>;
    onVideoTranscodeProgress(listener: (progress: TranscodeProgress) => void): () => void;
    /** Seconds. Answers the `path` of an `output`, else the bytes. */
    trimVideo(
      request: VideoInput & { startTime: number; endTime: number; output?: VideoOutput },
    ): Promise<MediaJobAnswer<{ path?: string; outputData?: Uint8Array }>>;
    /** All clips get the size and frame rate of the first. */
    mergeVideos(request: {
      videoData: Uint8Array[];
    }): Promise<ResultWith<{ outputData: Uint8Array; warning?: string }>>;
    /** Parts a video into an MP3 and a silent video. */
    extractAudio(
      request: VideoInput & { rootPath: string; filename: string; videoFilename: string },
    ): Promise<MediaJobAnswer<{ audioPath: string; videoPath: string }>>;
    extractAudioTrack(request: { videoData: Uint8Array }): Promise<ResultWith<{ audioData: Uint8Array }>>;
    imageToMp4(request: {
      imageData: Uint8Array;
      duration?: number;
      rootPath: string;
    }): Promise<ResultWith<{ outputData: Uint8Array; outputPath: string }>>;
    /** What ffmpeg says about a file when it opens it. */
    probeVideoMeta(request: { filePath: string }): Promise<ResultWith<{ stderr: string }>>;
    /** The first frame of a local or a web video, as a JPEG data address. */
    extractVideoThumbnail(pathOrUrl: string): Promise<ResultWith<{ thumbnail: string }>>;
  }
}
