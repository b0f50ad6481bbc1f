import type { Size } from '@/canvas/model/records';

declare module '@/common/windowEvents' {
  /** Requests of the node toolbar's buttons to the workbenches. */
  interface WindowEvents {
    orvex_save_node_to_library: { nodeId: string };
    orvex_open_video_extend_picker: { nodeId: string; videoUrl: string };
    'video-transcode-open': {
      nodeId: string;
      videoUrl: string;
      sourceSize: Size | null;
      durationSeconds: number | null;
    };
    'audio-editor-open': { nodeId: string; audioUrl: string; tab: 'trim' | 'speed' };
    'audio-concat-open': { nodeId: string };
  }
}
