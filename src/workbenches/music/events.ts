declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Sent by a music node, beside which songs are put on the canvas. */
    orvex_open_music_workbench: { nodeId: string };
  }
}
