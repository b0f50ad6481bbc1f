declare module '@/common/windowEvents' {
  interface WindowEvents {
    /**
     * The canvas shows another project, or another version of the same one. Everything that was open above the old one
     * closes.
     */
    orvex_canvas_replaced: { isSameProject: boolean };
  }
}
