import type { Box } from './geometry';

export interface UndoAvailability {
  canUndo: boolean;
  canRedo: boolean;
}

declare module '@/common/windowEvents' {
  /** Requests to the canvas: whoever wants a node made or changed, an editor opened or a reference wired sends one. */
  interface WindowEvents {
    /** Without a node, the picture is a file of the user's, named by `sourceName`. */
    orvex_open_image_editor: {
      nodeId?: string;
      imageUrl: string;
      mode?: 'retouch' | 'retouch-board';
      sourceName?: string;
      /** The work of the plaza that it was taken from. */
      sourceTemplateId?: string;
    };
    /** Opens the collage editor with several nodes, with one, or with an empty sheet. */
    orvex_open_collage_editor: { nodeId?: string; nodeIds?: readonly string[] };
    orvex_open_lightbox: { imageUrl: string; nodeId?: string };
    /** Without `source`, a panorama node shows the picture that feeds it. */
    orvex_open_panorama_viewer: { nodeId: string; source?: string };
    orvex_open_param_settings: undefined;
    orvex_start_node_rename: { nodeId: string };
    orvex_open_text_save_modal: { nodeId: string };
    /** Sends the node, or the selection that it is part of, into another project. */
    orvex_open_project_picker: { sourceNodeId: string; mode: 'move' | 'copy' };

    orvex_regenerate_panorama: { sourceNodeId: string };
    /** The panorama node that is named fills itself. */
    orvex_generate_panorama_scene: {
      nodeId: string;
      panoramaMode: string;
      userPrompt: string;
      model: string;
      modelName?: string;
      aspectRatio: string;
      imageSize: '4K';
      sceneType?: string;
      requestId: string;
      referenceImage?: string;
      referenceMode?: string;
      referenceName?: string;
    };
    orvex_chat_send_to_canvas: { text?: string; prompt?: string; sourceNodeIds?: string[]; origin?: string };

    /**
     * With "connect" the new reference feeds the target; with "select" it joins the selection. Sent from outside the studio.
     */
    orvex_add_reference_node: { file: File; mode: 'connect' | 'select'; targetNodeId?: string };
    /** Sent from outside the studio. */
    orvex_connect_reference: { sourceNodeId: string; targetNodeId: string };
    /** Sent from outside the studio. */
    orvex_disconnect_reference: { sourceNodeId: string; targetNodeId: string };
    orvex_upload_into_node: { nodeId: string; file: File };

    orvex_select_nodes: {
      nodeIds?: string[];
      nodeSelections?: { nodeId: string; selectedImageIndex?: number }[];
      /** Keep the order of the request. */
      exactOrder?: boolean;
    };
    /** Pans the view until this part of the canvas is visible. */
    orvex_reveal_rect: Box;
    /**
     * Centres the view on a node, always or unless its middle shows, and marks it for a moment. Taken on by a canvas that is
     * on screen.
     */
    orvex_focus_node: { nodeId: string; minZoom?: number; unlessNoticed?: boolean };
    orvex_fit_group: { groupId: string };

    /** Whether undo and redo have a step to take, in any of their stacks. */
    orvex_undo_state: UndoAvailability;
    /**
     * The console keeps an undo stack of its own. It reports here whether that has steps, and what the user did in it …
     */
    orvex_control_history_state: UndoAvailability;
    orvex_control_history_activity: { action: 'record' | 'undo' | 'redo' | 'clear' };
    /** … and takes these requests. */
    orvex_control_history_undo: undefined;
    orvex_control_history_redo: undefined;
    /** Sent from outside the studio. */
    orvex_control_history_clear: undefined;
    /** The user changed the layers of this node, which have a history of their own, or took a step in that. */
    orvex_layer_history_focus: { nodeId: string; action?: 'undo' | 'redo' };
    /** Heard outside the studio, where a script may answer true: it has taken the step itself. */
    orvex_layer_history: { nodeId: string; type: 'undo' | 'redo' };
  }
}
