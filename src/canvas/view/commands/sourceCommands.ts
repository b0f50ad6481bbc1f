/*
 * Describes commands that only start something: one opens the file chooser, the others send a
 * window event for a panel to answer. Whatever reaches the canvas is put there later by those
 * parts.
 */
import { Boxes, Library, Upload, UserRound } from 'lucide-react';
import { isHeard, sendWindowEvent } from '@/common/windowEvents';
import { platformHost } from '@/platform/platformHost';
import { chooseFilesToImport } from '../import/importFiles';
import { commandNeighbours } from './neighbours';
import type { UserCommand } from './userCommands';

/**
 * Asked at each call, because the neighbour may be filled in after this module has loaded.
 */
const hasLibrary = () => commandNeighbours.saveToLibrary !== null;

/** Commands that bring media onto the canvas from files and from the library. */
export const sourceCommands = {
  upload: {
    id: 'upload',
    label: '上传图片/视频',
    icon: Upload,
    changesCanvas: true,
    // From keys or a toolbar there is no `point`, and the chooser gets undefined.
    run: ({ point }) => chooseFilesToImport(point),
  },
  addAsset: {
    id: 'add-asset',
    label: '添加资产',
    icon: Library,
    changesCanvas: true,
    isAvailable: hasLibrary,
    run: () => sendWindowEvent('orvex_open_asset_library'),
  },
  toolbox: {
    id: 'toolbox',
    label: '工具箱',
    icon: Boxes,
    run: () => sendWindowEvent('orvex_open_asset_library', { pane: 'toolbox' }),
  },
  avatars: {
    id: 'avatars',
    label: '数字人',
    icon: UserRound,
    // Offered only while something listens for the event and the platform has ffmpeg.
    isAvailable: () => isHeard('orvex_open_avatar_library') && platformHost.capabilities.ffmpeg,
    run: () => sendWindowEvent('orvex_open_avatar_library'),
  },
} satisfies Record<string, UserCommand>;
