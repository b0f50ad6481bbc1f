declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** `initialTime` in seconds. */
    orvex_open_frame_extractor_at: { nodeId: string; videoUrl: string; initialTime: number };
  }
}
