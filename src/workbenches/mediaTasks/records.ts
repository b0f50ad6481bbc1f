import type { TimeRange } from '@/common/bridge/mediaOpsApi';

export interface AudioEditTaskRequest {
  /** The node of the sound. `audioUrl` is the sound's address. */
  nodeId: string;
  audioUrl: string;
  mode: 'trim' | 'speed';
  /** The pieces to cut, each of which becomes a result. A change of speed has the whole sound as its only piece. */
  segments: TimeRange[];
  /** The speed; 1 for a trim. */
  tempo: number;
}

/** A sound to join. It has an address, a file or both. */
export interface AudioConcatClip {
  id: string;
  source: 'local' | 'canvas' | 'library';
  name: string;
  url?: string;
  file?: Blob;
  /** The node of a clip from the canvas. */
  nodeId?: string;
}

export interface AudioConcatTaskRequest {
  /** The node beside which the result is placed. */
  sourceNodeId: string;
  /** The clips in order, from 2 to 20. */
  clips: AudioConcatClip[];
}
