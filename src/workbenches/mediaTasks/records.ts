import type { TimeRange } from '@/common/bridge/mediaOpsApi';

export interface AudioEditTaskRequest {
  /** The node of the sound, and its address. */
  nodeId: string;
  audioUrl: string;
  mode: 'trim' | 'speed';
  /** One result for each. A change of speed names the whole sound. */
  segments: TimeRange[];
  /** 1 for a trim. */
  tempo: number;
}

/** One of the sounds that are joined. It has an address, a file or both. */
export interface AudioConcatClip {
  id: string;
  source: 'local' | 'canvas' | 'library';
  name: string;
  url?: string;
  file?: Blob;
  /** Of a clip from the canvas. */
  nodeId?: string;
}

export interface AudioConcatTaskRequest {
  /** The node beside which the result stands. */
  sourceNodeId: string;
  /** 2 to 20, in their order. */
  clips: AudioConcatClip[];
}
