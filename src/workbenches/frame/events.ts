export {};

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Another project is on the canvas, or another version of the same one: what was open above the last one closes. */
    orvex_canvas_replaced: { isSameProject: boolean };
  }
}
