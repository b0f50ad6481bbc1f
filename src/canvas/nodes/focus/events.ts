declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** A box is begun on this node: any other node drops its own. */
    'focus-crop-draw-start': { nodeId: string };
    orvex_close_focus_editor: undefined;
  }
}
