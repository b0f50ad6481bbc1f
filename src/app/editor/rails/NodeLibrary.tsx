/*
 * Describes the editor's left bar as a fixed list of entries and draws it with Rail. An entry
 * brings a panel, a click action or both; the actions set overlay state, send a window event or
 * leave the project. Availability is given as functions that read current state, so the component
 * subscribes to the configs and the readonly state to be drawn again when they change.
 */
import {
  Folder,
  History,
  House,
  Keyboard,
  LayoutGrid,
  Library,
  Mic,
  PenTool,
  Scissors,
  Settings,
  Wallet,
} from 'lucide-react';
import { useSyncExternalStore } from 'react';
import { peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import { getCurrentConfigs, subscribeConfigs } from '@/platform/features/currentConfigs';
import { projectActions } from '@/projects/services';
import { saveBeforeLeaving } from '../../leaving/saveBeforeLeaving';
import { type OverlayName, overlayList } from '../overlays/overlayList';
import { setOverlays } from '../overlays/overlayState';
import { AssetPopover } from './assets/AssetPopover';
import { BalancePopover } from './BalancePopover';
import { HistoryPopover } from './history/HistoryPopover';
import { ProjectFileMenu } from './project/ProjectFileMenu';
import { Rail } from './Rail';
import type { RailItem } from './records';

const log = createLog('NodeLibrary');

/**
 * The project is closed only on a truthy answer from saveBeforeLeaving; otherwise the user stays
 * in the editor.
 */
async function goHome() {
  log.info('点击返回首页按钮');
  if (await saveBeforeLeaving('不保存并返回')) projectActions.handleCloseProject();
}

/**
 * A dropped file that isn't an image is ignored without a message. The overlay gets an object URL,
 * which refers to the file within this page and is no lasting address.
 */
function handleUploadForEdit(file: File) {
  if (!file.type.startsWith('image/')) return;
  setOverlays({ editingImage: { imageUrl: URL.createObjectURL(file), sourceName: file.name } });
}

/**
 * Builds the check for one overlay. It asks whether the name is a key of overlayList, whatever
 * value stands there, and looks only when called.
 */
const hasOverlay = (name: OverlayName) => () => name in overlayList;

const items: RailItem[] = [
  { id: 'home', label: '返回首页', icon: House, onClick: goHome },
  { id: 'project', label: '项目', icon: Folder, startsSection: true, Panel: ProjectFileMenu },
  { id: 'balance', label: '余额', icon: Wallet, Panel: BalancePopover },
  {
    id: 'assets',
    label: '资产库',
    icon: Library,
    Panel: AssetPopover,
    // This entry has a panel as well as a click action, unlike the other entries with a panel.
    onClick: () => sendWindowEvent('orvex_open_asset_library'),
  },
  {
    id: 'image-editor',
    label: '图片编辑器（点击或拖入）',
    icon: PenTool,
    isAvailable: hasOverlay('imageEditor'),
    onClick: () => setOverlays({ showImageEditPicker: true }),
    onDropFile: handleUploadForEdit,
  },
  {
    id: 'collage',
    label: '拼图工具',
    icon: LayoutGrid,
    isAvailable: hasOverlay('collage'),
    // The bar hands over no nodes, so the list is set to empty explicitly.
    onClick: () => setOverlays({ showCollageEditor: true, collageNodeIds: [] }),
  },
  {
    id: 'speech',
    label: '配音工具',
    icon: Mic,
    isAvailable: hasOverlay('speech'),
    onClick: () => setOverlays({ showTTSEditor: true }),
  },
  {
    id: 'cut',
    label: '剪辑',
    icon: Scissors,
    // Needs both the config switch and an editable canvas, read at the moment of the call.
    isAvailable: () => getCurrentConfigs()['cut.enabled'] && !peekCanvasReadonly(),
    onClick: () => setOverlays({ showCutEditor: true }),
  },
  { id: 'history', label: '历史', icon: History, Panel: HistoryPopover },
  {
    id: 'settings',
    label: '系统设置',
    icon: Settings,
    anchor: 'bottom',
    onClick: () => sendWindowEvent('orvex_open_settings'),
  },
  {
    id: 'shortcuts',
    label: '快捷键清单',
    icon: Keyboard,
    anchor: 'bottom',
    onClick: () => sendWindowEvent('orvex_show_shortcuts'),
  },
];

/** The bar at the editor's left edge: the way home, the project's files, and the tools. */
export function NodeLibrary() {
  // Which entries are available follows both.
  useSyncExternalStore(subscribeConfigs, getCurrentConfigs);
  // Neither result is used: the two calls matter for the render they cause, since the items array
  // itself stays the same.
  useSyncExternalStore(subscribeToReadonly, peekCanvasReadonly);
  return <Rail label="侧边栏" side="left" items={items} pinsLoosely />;
}
