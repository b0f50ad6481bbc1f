export {};

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Asks once more for the video of a node whose wait has ended. Nothing is paid again. */
    orvex_reconnect_task: { nodeId: string };
  }
}
