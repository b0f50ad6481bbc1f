/** Sections of command ids, with a line between them. An id that no registered command has makes no row. */
export type MenuLayout = readonly (readonly string[])[];

/** Below the row that opens the add-node list. */
export const paneMenuLayout: MenuLayout = [
  ['toolbox', 'group-selected', 'create-group', 'upload'],
  ['undo', 'redo', 'paste', 'auto-layout'],
];

/** Below the add-node list, in the pane menu's submenu. */
export const addMenuLayout: MenuLayout = [['avatars', 'add-asset']];

/** Below the add-node list, after a double click. */
export const quickMenuLayout: MenuLayout = [['add-asset', 'upload', 'paste']];

export const nodeMenuLayout: MenuLayout = [
  ['copy', 'paste', 'duplicate', 'copy-to-project', 'move-to-project'],
  ['download', 'save-media', 'save-to-library', 'copy-image', 'open-location', 'media-info'],
  ['panorama', 'to-mp4', 'reversed-video', 'reshoot-video', 'keep-source-audio', 'lip-sync', 'continue-song'],
  ['publish-sale', 'publish-share'],
  ['fold-downstream', 'fold-strip'],
  ['fold-preview-current', 'fold-move-out-current', 'fold-extract-current'],
  ['fold-unfold', 'fold-dissolve'],
  ['group-selected', 'add-to-group', 'ungroup'],
  ['delete'],
];
