import { onDeleteNodes } from '@/canvas/model/commands/deleteNodes';
import { onDuplicate } from '@/canvas/model/commands/duplicate';
import { deselectNode, selectIfNeeded } from '@/canvas/model/commands/selectNodes';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData, Size } from '@/canvas/model/records';
import { editCommands } from '@/canvas/view/commands/editCommands';
import { runAction } from '@/canvas/view/commands/keys/shortcuts';
import { runCommand } from '@/canvas/view/commands/userCommands';
import { pasteClipboardImage } from '@/canvas/view/import/systemClipboard';
import { closeCanvasMenu, openNodeMenu } from '@/canvas/view/menus/openMenu';
import { addReshootLauncher, addReversedVideo, fillConsole } from '@/canvas/view/results/nodeRequests';
import { keepSourceAudio } from '@/canvas/view/results/sourceAudio';
import { onWindowEvents, sendWindowEvent } from '@/common/windowEvents';
import type { RegenerateRequest } from '@/generation/launch/events';
import { regenerate } from '@/generation/launch/regenerate/regenerate';
import { reconnectTask } from '@/generation/services';
import { patchNode, renameNode } from '@/projects/nodePatches';

declare module '@/common/windowEvents' {
  /** Only scripts outside the studio send these. Its own code calls the functions that are named below. */
  interface WindowEvents {
    /** Merges fields into a node's data; a field given as undefined is removed. */
    orvex_node_update: {
      id: string;
      data?: Partial<CanvasNodeData>;
      sizing?: Size;
      recordHistory?: boolean;
      isRecorded?: boolean;
    };
    orvex_update_node_data: { nodeId: string; data: Partial<CanvasNodeData>; recordHistory?: boolean };
    orvex_node_resize: { id: string; width?: number; height?: number };
    orvex_edit_node_name: { nodeId: string; newName: string };
    orvex_deselect_node: { nodeId: string };
    orvex_regenerate: RegenerateRequest;
    orvex_reconnect_task: { nodeId: string };

    orvex_duplicate_node: { nodeId: string };
    orvex_delete_node: { nodeId: string };
    orvex_paste_node: undefined;
    orvex_paste_clipboard_image: undefined;
    orvex_edit_image: { nodeId: string; imageUrl: string };
    orvex_show_context_menu: { nodeId: string; clientX: number; clientY: number };
    orvex_close_context_menu: undefined;
    orvex_open_video_reshoot: { nodeId: string; videoUrl: string };
    orvex_reverse_video_node: { nodeId: string };
    orvex_reverse_fill_console: { nodeId: string };
    orvex_keep_source_audio: { nodeId: string };
    orvex_history_undo: undefined;
    orvex_history_redo: undefined;
  }
}

/** Answers how to stop. A node can be changed also while no canvas is on screen. */
export const answerNodeRequests = () =>
  onWindowEvents({
    orvex_node_update: ({ id, ...patch }) => patchNode(id, patch),
    orvex_update_node_data: ({ nodeId, ...patch }) => patchNode(nodeId, patch),
    orvex_node_resize: ({ id, ...sizing }) => patchNode(id, { sizing }),
    orvex_edit_node_name: ({ nodeId, newName }) => renameNode(nodeId, newName),
    orvex_deselect_node: ({ nodeId }) => deselectNode(nodeId),
    orvex_regenerate: regenerate,
    orvex_reconnect_task: ({ nodeId }) => reconnectTask(nodeId),
  });

/** For a canvas that is on screen. Answers how to stop. */
export const answerCommandRequests = () =>
  onWindowEvents({
    orvex_duplicate_node: ({ nodeId }) => void onDuplicate(nodeId),
    orvex_delete_node: ({ nodeId }) => void onDeleteNodes([nodeId]),
    orvex_paste_node: () => runCommand(editCommands.paste),
    orvex_paste_clipboard_image: () => void (isCanvasReadonly() || pasteClipboardImage()),
    orvex_edit_image: picture => sendWindowEvent('orvex_open_image_editor', picture),
    orvex_close_context_menu: closeCanvasMenu,
    orvex_show_context_menu({ nodeId, ...point }) {
      selectIfNeeded(nodeId);
      openNodeMenu(point, nodeId);
    },
    orvex_open_video_reshoot: ({ nodeId, videoUrl }) => addReshootLauncher(nodeId, videoUrl),
    orvex_reverse_video_node: ({ nodeId }) => addReversedVideo(nodeId),
    orvex_reverse_fill_console: ({ nodeId }) => fillConsole(nodeId),
    orvex_keep_source_audio: ({ nodeId }) => keepSourceAudio(nodeId),
    orvex_history_undo: () => runAction('undo'),
    orvex_history_redo: () => runAction('redo'),
  });
