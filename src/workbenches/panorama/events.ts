import type { PanoramaMode } from './records';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Where the user describes the panorama that is generated for this node. */
    orvex_open_panorama_generation: { nodeId: string; mode: PanoramaMode };
  }
}
