export {};

declare module '@/common/windowEvents' {
  interface WindowEvents {
    orvex_duplicate_node: { nodeId: string };
    orvex_delete_node: { nodeId: string };
    orvex_paste_node: undefined;
    orvex_paste_clipboard_image: undefined;
    orvex_edit_image: { nodeId: string; imageUrl: string };
    orvex_show_context_menu: { nodeId: string; clientX: number; clientY: number };
    orvex_close_context_menu: undefined;
    orvex_show_shortcuts: undefined;
    orvex_open_asset_library:
      | { pane?: 'toolbox' }
      | { pickFor: 'elementEdit'; nodeId: string; itemId: string }
      | undefined;
    orvex_open_frame_extractor: { nodeId: string; videoUrl: string };
  }
}
