import type { PanoramaMode } from './records';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Opens the panel in which the user describes a panorama for this node. */
    orvex_open_panorama_generation: { nodeId: string; mode: PanoramaMode };
  }
}
