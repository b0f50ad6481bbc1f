export {};

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** The models that the user has hidden in the settings; without a list they are read from the store. */
    'orvex:model-visibility-change': string[] | undefined;
    /** Asks once more for the video of a node whose wait has ended. Nothing is paid again. */
    orvex_reconnect_task: { nodeId: string };
  }
}
