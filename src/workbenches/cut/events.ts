declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Opens the video editor with the open project's cut. */
    orvex_open_cut: undefined;
  }
}
