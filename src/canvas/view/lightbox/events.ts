declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** A lightbox has left the page. */
    orvex_close_lightbox: undefined;
  }
}
