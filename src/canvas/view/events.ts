declare module '@/common/windowEvents' {
  /** News from the canvas about the user's clicks and moves. */
  interface WindowEvents {
    /** These selected references leave the console's selected pool for its backup pool. */
    orvex_move_selection_to_backup: { nodeIds: string[] };
    /** A node with media was clicked. */
    orvex_record_recent_click: { nodeId: string };
    /** A result was clicked: it shows how it was made. */
    orvex_focus_generation_info: { nodeId: string };
    /** The view is about to move to this node. */
    orvex_focus_node_applied: { nodeId: string };
    /** A line that was drawn out of a node ended here. */
    connectDropSpark: { clientX: number; clientY: number };
    /** Where the minimap stands in the window; null while it is hidden. */
    orvex_minimap_rect: { left: number; top: number; right: number; bottom: number } | null;
  }
}
