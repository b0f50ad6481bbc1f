import type { Size } from '@/canvas/model/records';

/** A job of the relight, multi-angle or expression tool on a node's picture. */
export interface ImageToolRequest {
  nodeId: string;
  prompt: string;
  modelId: string;
  extraImages: string[];
  /** The pictures of a tool that is still drawing them: the run's node stands at once, and the run waits for them. */
  drawing?: Promise<{ prompt: string; extraImages: string[] }>;
}

declare module '@/common/windowEvents' {
  /** Requests to the tools of a node. Each tool places its results beside the node, connected from it. */
  interface WindowEvents {
    orvex_relight_request: ImageToolRequest;
    orvex_multi_angle_request: ImageToolRequest;
    orvex_emotion_request: ImageToolRequest;
    orvex_layer_split_request: {
      nodeId: string;
      imageUrl: string;
      maxLayers?: number;
      /** Left, top, right and bottom, in fractions of the picture. */
      regions?: (readonly [number, number, number, number])[];
      prompt?: string;
    };
    orvex_add_slice_grid_to_canvas: {
      sourceNodeId: string;
      source: Size & { src: string };
      rows: number;
      cols: number;
    };

    orvex_submit_video_tools_task: {
      sourceNodeId: string;
      videoUrl: string;
      taskType: 'VIDEO_UPSCALE' | 'VIDEO_FPS';
      videoSize?: string;
    };
    orvex_submit_audio_separation_task: { sourceNodeId: string; videoUrl: string; taskType: string };
    orvex_extract_single_frame: { nodeId: string; frameData: string; timestamp: number };
    orvex_extract_audio_task: { nodeId: string; videoUrl: string };
    /** Sent whenever a task to extract audio ends. */
    orvex_extract_audio_settled: { nodeId: string; status?: 'success' | 'error'; errorMessage?: string };

    'prompt-reverse-start': {
      nodeId: string;
      mediaKind: 'image' | 'video';
      /** The tool's options. Those left out take their defaults. */
      options: Record<string, unknown>;
      resumeNodeId?: string;
    };
  }
}
