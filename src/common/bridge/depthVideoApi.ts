import type { HostResult, ResultWith } from '../results';

/** A set of files that is downloaded once, for models that run on this machine. */
export interface ModelFileStatus {
  state: 'idle' | 'downloading' | 'ready' | 'failed';
  /** At most 99 until the set is ready. */
  percent: number;
  error?: string;
}

export interface DepthVideoInfo {
  frameCount: number;
  fps: number;
  width: number;
  height: number;
  hasAudio: boolean;
  durationSeconds: number | null;
}

export interface DepthHostProgress {
  jobId: string;
  stage: 'extract' | 'encode';
  percent: number;
}

interface PrepareRequest {
  jobId: string;
  sourcePath: string;
  /** When the host can't read the path. */
  videoData?: Uint8Array;
  precision: string;
}

interface DepthFrame {
  jobId: string;
  /** From 1. */
  index: number;
  width: number;
  height: number;
  /** One byte for each pixel. */
  pixels: Uint8Array;
}

/** Where the page finds the files once they are there. */
export const modelFilePaths = { runtime: '/~models/runtime.wasm', depth: '/~models/depth.onnx' };

declare module './api' {
  interface HostApi {
    'aiModels.getStatus'(): Promise<ModelFileStatus>;
    'aiModels.ensure'(): Promise<ModelFileStatus>;
    'aiModels.onStatus'(listener: (status: ModelFileStatus) => void): Unsubscribe;
    'depthVideo.ensureModel'(): Promise<ModelFileStatus>;
    'depthVideo.onModelStatus'(listener: (status: ModelFileStatus) => void): Unsubscribe;
    'depthVideo.prepare'(
      request: PrepareRequest,
    ): Promise<ResultWith<{ info: DepthVideoInfo }> & { needsBytes?: boolean }>;
    'depthVideo.readFrame'(request: {
      jobId: string;
      index: number;
    }): Promise<ResultWith<{ data: Uint8Array }>>;
    'depthVideo.writeFrame'(frame: DepthFrame): Promise<HostResult>;
    'depthVideo.encode'(request: { jobId: string; rootPath: string }): Promise<ResultWith<{ path: string }>>;
    'depthVideo.cancel'(request: { jobId: string }): Promise<HostResult>;
    'depthVideo.onProgress'(listener: (progress: DepthHostProgress) => void): Unsubscribe;
  }
}
