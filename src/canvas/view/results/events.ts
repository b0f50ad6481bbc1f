import type { Size } from '@/canvas/model/records';
import type { PixelRect } from '@/storage/media/output/imagePlan';

/** An address, or the picture itself while it has none. */
export type ResultImage = string | Blob;

export type ImageEditKind = 'annotate' | 'rotate' | 'resize' | 'compress' | 'sketch';

/** `nodeId` names the node that the first phase makes. */
export type TranscodePhase = { nodeId: string; kind?: 'image' | 'video' } & (
  | { phase: 'placeholder'; sourceNodeId: string; nameSuffix?: string; reportsProgress?: boolean }
  | { phase: 'progress'; percent: number }
  | {
      phase: 'done';
      sourceNodeId: string;
      videoUrl: string;
      localFilePath?: string;
      /** For a film that the browser may not decode. */
      thumbnail?: string;
    }
  | { phase: 'error'; message?: string }
);

declare module '@/common/windowEvents' {
  /** What the tools of a node have made. The canvas gives each a node beside its source. */
  interface WindowEvents {
    orvex_add_slice_to_canvas: {
      sourceNodeId: string;
      src: ResultImage;
      rect?: PixelRect;
      sourcePixels?: { width: number; height: number };
      lineageSourceIds?: string[];
    };
    orvex_merge_slices: {
      sourceNodeId: string;
      mergedUrl: ResultImage;
      pixels?: Size;
      lineageSourceIds?: string[];
    };
    orvex_adjust_result: { sourceNodeId: string; src: ResultImage; params?: object };
    orvex_image_edit_result: {
      sourceNodeId: string;
      src: ResultImage;
      kind: ImageEditKind;
      nameSuffix?: string;
      pixels?: Size;
    };
    /** `timestamp` in seconds. */
    orvex_extract_single_frame: { nodeId: string; frameData: string; timestamp: number };
    'video-transcode-node-progress': TranscodePhase;
    /** Several captures with their titles, or one that `mode` and `captureFrame` describe. */
    orvex_create_panorama_capture_node: {
      sourceNodeId: string;
      captures?: { imageUrl: string; title: string }[];
      imageUrl?: string;
      mode?: 'grid' | 'current';
      panoramaMode?: string;
      captureFrame?: string;
    };
  }
}
