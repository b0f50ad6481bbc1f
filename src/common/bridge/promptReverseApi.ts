import type { HostResult, ResultWith } from '../results';
import type { MediaJobAnswer, MediaOutput, VideoInput } from './mediaOpsApi';

/** A film that is being taken apart, from its probe until it is cancelled or cleaned up. */
interface ReverseJob {
  /** Letters, digits, "-" and "_". */
  jobId: string;
}

export interface ReverseFrame {
  tsMs: number;
  path: string;
}

export interface ReverseProgress extends ReverseJob {
  /** Frames. */
  done: number;
  total: number;
}

/** Of a track that is larger than was allowed, only the size. */
export type ReverseSound = { path: string } & (
  | { bytes: Uint8Array; tooLarge?: undefined }
  | { tooLarge: true; size: number }
);

declare module './api' {
  interface HostApi {
    /** What ffmpeg says about a film when it opens it. */
    promptReverseProbe(request: ReverseJob & VideoInput): Promise<MediaJobAnswer<{ stderr: string }>>;
    /** Lines with "pts_time:", each followed by one with "lavfi.scene_score=". */
    promptReverseSceneScores(request: ReverseJob): Promise<ResultWith<{ output: string; timedOut?: true }>>;
    /** JPEG files of the job, in the order of the times. Each call removes those of the one before. */
    promptReverseExtractFrames(
      request: ReverseJob & { timestampsMs: readonly number[]; scaleMax?: number },
    ): Promise<ResultWith<{ frames: ReverseFrame[] }>>;
    /** As data URLs. */
    promptReverseReadFrames(
      request: ReverseJob & { paths: readonly string[] },
    ): Promise<ResultWith<{ dataUrls: string[] }>>;
    /** A WAV of one channel, for speech recognition. */
    promptReverseExtractAudio(
      request: ReverseJob & { maxBytes?: number },
    ): Promise<ResultWith<ReverseSound> & { noAudio?: true }>;
    promptReverseCancel(request: ReverseJob): Promise<HostResult>;
    promptReverseCleanup(request: ReverseJob): Promise<HostResult>;
    /** A copy of a generated film, with the sound of the film that it was made from. */
    promptReverseMuxSourceAudio(request: {
      videoUrl: string;
      sourceUrl: string;
      output: MediaOutput;
    }): Promise<ResultWith<{ path: string }>>;
    onPromptReverseProgress(listener: (progress: ReverseProgress) => void): Unsubscribe;
  }
}
