import type { HostResult, ResultWith } from '../results';

export const transcodeFormats = ['mp4-h264', 'mp4-h265', 'mov', 'webm-vp9', 'gif'] as const;
export type TranscodeFormat = (typeof transcodeFormats)[number];
export type TranscodeQuality = 'high' | 'medium' | 'low';

/** By its address where that is a file of this machine; after an answer with `needsBytes`, by its bytes. */
export interface VideoInput {
  videoUrl?: string;
  videoData?: Uint8Array;
}

/** Like `VideoInput`. */
export interface AudioInput {
  audioUrl?: string;
  audioData?: Uint8Array;
}

/** A plain name in the folder that the storage root has for this kind of media. */
export interface MediaOutput {
  rootPath: string;
  filename: string;
}

export interface TranscodeRequest extends VideoInput {
  jobId: string;
  format: TranscodeFormat;
  /** The film's length, from which the progress gets its percentages. */
  durationSeconds?: number;
  width?: number;
  height?: number;
  fps?: number;
  quality?: TranscodeQuality;
  keepAudio?: boolean;
  output: MediaOutput;
}

export interface TranscodeProgress {
  jobId: string;
  percent: number | null;
  seconds: number;
}

export interface MergeClip extends VideoInput {
  /**
   * Second of the whole at which the clip ends: it is cut, or holds its last frame until then. Counted from the start of
   * the whole, so that roundings never add up. All clips have one, or none.
   */
  until?: number;
  /** Second of the whole at which it begins, when it is cut alone and without sound, before the others are there. */
  from?: number;
  /** The clip was cut alone for this place, and is joined as it is. */
  isCut?: boolean;
}

export interface MergeRequest {
  /** Either these bytes, */
  videoData?: Uint8Array[];
  /** or these. With an `output` neither their number nor their size is limited. */
  clips?: MergeClip[];
  /** The frame rate of the whole; else that of the first clip. */
  fps?: number;
  /** Replaces the sound of all clips, and stays whole. */
  sound?: AudioInput;
  output?: MediaOutput;
}

/** The limits of a merge that is answered as bytes. */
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

/** The `error` of a job that can't read a film by its address. */
export const noSourceFile = '无法解析本地视频路径';

export type MediaJobAnswer<Payload extends object> = ResultWith<Payload> & {
  /** With `needsBytes`: the addresses that are no files of this machine. */
  missing?: string[];
};

/** Seconds. */
export interface TimeRange {
  start: number;
  end: number;
}

export interface EditAudioRequest extends AudioInput {
  rootPath: string;
  /** The files' names begin with it. Every call gives them new names. */
  filenamePrefix?: string;
  /** One file for each, in this order; without them the whole sound. */
  segments?: TimeRange[];
  /** 0.25 to 4; the pitch stays. */
  tempo?: number;
}

export interface EditedAudio extends TimeRange {
  path: string;
  /** How long it plays at its tempo. */
  duration: number;
}

export const concatLimits = { minClips: 2, maxClips: 20 };

export interface ConcatAudioRequest {
  /** Either these bytes, */
  audioData?: Uint8Array[];
  /** or these. */
  clips?: AudioInput[];
  rootPath: string;
  filenamePrefix?: string;
}

export interface LoopRequest {
  /** An absolute path, or an `asset:` address. */
  inputPath: string;
  sourceSec: number;
  targetSec: number;
}

export interface MusicVideoRequest {
  /** The song's. */
  id: string;
  coverPngBytes: Uint8Array;
  /** Absolute, below the storage root or in the asset cache. */
  audioPath: string;
}

declare module './api' {
  interface HostApi {
    transcodeVideo(request: TranscodeRequest): Promise<MediaJobAnswer<{ path: string }>>;
    cancelVideoTranscode(jobId: string): Promise<HostResult>;
    onVideoTranscodeProgress(listener: (progress: TranscodeProgress) => void): () => void;
    /** Seconds, and another size where one is given. Answers the `path` of an `output`, else the bytes. */
    trimVideo(
      request: VideoInput & {
        startTime: number;
        endTime: number;
        width?: number;
        height?: number;
        output?: MediaOutput;
      },
    ): Promise<MediaJobAnswer<{ path?: string; outputData?: Uint8Array }>>;
    /** All clips get the size and frame rate of the first. Answers like `trimVideo`. */
    mergeVideos(
      request: MergeRequest,
    ): Promise<MediaJobAnswer<{ path?: string; outputData?: Uint8Array; warning?: string }>>;
    /** Parts a video into an MP3 and a silent video. */
    extractAudio(
      request: VideoInput & { rootPath: string; filename: string; videoFilename: string },
    ): Promise<MediaJobAnswer<{ audioPath: string; videoPath: string }>>;
    /** An MP3 of one channel. Answers like `trimVideo`. */
    extractAudioTrack(
      request: VideoInput & { output?: MediaOutput },
    ): Promise<MediaJobAnswer<{ path?: string; audioData?: Uint8Array }>>;
    /** Cuts and re-times a sound into MP3 files. */
    editAudio(request: EditAudioRequest): Promise<MediaJobAnswer<{ outputs: EditedAudio[] }>>;
    /** Joins sounds in their order into one MP3. */
    concatAudio(request: ConcatAudioRequest): Promise<MediaJobAnswer<{ path: string }>>;
    /**
     * Repeats a film, without its sound, until it covers `targetSec`. The answered file is there until the page closes
     * or deletes it.
     */
    loopKouboVideo(request: LoopRequest): Promise<MediaJobAnswer<{ outputPath: string }>>;
    /** A song with its cover as a film. Composing it again replaces the file. */
    composeMusicVideo(request: MusicVideoRequest): Promise<MediaJobAnswer<{ path: string }>>;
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
