declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** Sent by a music node, beside which songs are put on the canvas. */
    orvex_open_music_workbench: { nodeId: string };
    /** Puts a song, a track or a film on the canvas. Answered by whoever made the node. */
    'music-media-insert': {
      anchorNodeId: string;
      kind: 'audio' | 'video';
      url: string;
      name: string;
      localFilePath?: string;
    };
  }
}
