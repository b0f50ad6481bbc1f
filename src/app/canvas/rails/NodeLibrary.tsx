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
import { together } from '@/common/together';
import { isHeard, onHearingChange, sendWindowEvent } from '@/common/windowEvents';
import { getCurrentConfigs, subscribeConfigs } from '@/platform/features/currentConfigs';
import { handleUploadForEdit } from '@/workbenches/imageEditor/openFile';
import { goHome } from '../../leaving/saveBeforeLeaving';
import { AssetPopover } from './assets/AssetPopover';
import { BalancePopover } from './BalancePopover';
import { HistoryPopover } from './history/HistoryPopover';
import { ProjectFileMenu } from './project/ProjectFileMenu';
import { Rail } from './Rail';
import { isShown, type RailItem } from './records';
import './events';

const log = createLog('NodeLibrary');

const items: RailItem[] = [
  {
    id: 'home',
    label: '返回首页',
    icon: House,
    onClick() {
      log.info('点击返回首页按钮');
      return goHome();
    },
  },
  { id: 'project', label: '项目', icon: Folder, startsSection: true, Panel: ProjectFileMenu },
  { id: 'balance', label: '余额', icon: Wallet, Panel: BalancePopover },
  { id: 'assets', label: '资产库', icon: Library, Panel: AssetPopover, asksFor: 'orvex_open_asset_library' },
  {
    id: 'image-editor',
    label: '图片编辑器（点击或拖入）',
    icon: PenTool,
    asksFor: 'orvex_pick_image_to_edit',
    onDropFile: handleUploadForEdit,
  },
  {
    id: 'collage',
    label: '拼图工具',
    icon: LayoutGrid,
    isAvailable: () => isHeard('orvex_open_collage_editor'),
    onClick: () => sendWindowEvent('orvex_open_collage_editor', {}),
  },
  { id: 'speech', label: '配音工具', icon: Mic, asksFor: 'orvex_open_speech_editor' },
  {
    id: 'cut',
    label: '剪辑',
    icon: Scissors,
    isAvailable: () =>
      isHeard('orvex_open_cut') && getCurrentConfigs()['cut.enabled'] && !peekCanvasReadonly(),
    asksFor: 'orvex_open_cut',
  },
  { id: 'history', label: '历史', icon: History, Panel: HistoryPopover },
  { id: 'settings', label: '系统设置', icon: Settings, anchor: 'bottom', asksFor: 'orvex_open_settings' },
  { id: 'shortcuts', label: '快捷键清单', icon: Keyboard, anchor: 'bottom', asksFor: 'orvex_show_shortcuts' },
];

function subscribeToAvailability(listener: () => void): () => void {
  return together(subscribeConfigs(listener), subscribeToReadonly(listener), onHearingChange(listener));
}

const availableIds = () =>
  items
    .filter(isShown)
    .map(({ id }) => id)
    .join();

/** The bar at the editor's left edge: the way home, the project's files, and the tools. */
export function NodeLibrary() {
  useSyncExternalStore(subscribeToAvailability, availableIds);
  return <Rail label="侧边栏" side="left" items={items} pinsLoosely />;
}
