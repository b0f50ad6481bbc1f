declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** A lightbox has left the page. Heard outside the studio. */
    orvex_close_lightbox: undefined;
  }
}
