declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_show_shortcuts: undefined;
    orvex_open_asset_library:
      | { pane?: 'toolbox' }
      | { pickFor: 'elementEdit'; nodeId: string; itemId: string }
      | undefined;
    orvex_open_frame_extractor: { nodeId: string; videoUrl: string };
  }
}
