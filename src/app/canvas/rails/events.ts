declare module '@/common/windowEvents' {
  /** What the rail asks for that no other part of the studio does. */
  interface WindowEvents {
    /** Asks for a picture of the canvas, the library or the disk, and opens the image editor with it. */
    orvex_pick_image_to_edit: undefined;
    orvex_open_speech_editor: undefined;
  }
}
