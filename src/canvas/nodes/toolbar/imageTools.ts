import {
  BookmarkPlus,
  Download,
  Grid3x3,
  Highlighter,
  Layers,
  LayoutDashboard,
  Lightbulb,
  Minimize2,
  Pencil,
  Rotate3d,
  RotateCwSquare,
  Scaling,
  ScanText,
  Shapes,
  SlidersHorizontal,
  Smile,
  WandSparkles,
} from 'lucide-react';
import { sendWindowEvent } from '@/common/windowEvents';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { chooseBody } from '../body/bodyRules';
import type { ToolbarNode } from '../registry/records';
import type { NodeToolbarAction } from './records';

export const standsAlone = ({ deckMember }: ToolbarNode) => !deckMember;

/** A panorama and a stack of layers draw their picture themselves. */
const showsSlices = (node: ToolbarNode) => standsAlone(node) && chooseBody(node.data) === 'media';

const hasOnePicture = ({ data }: ToolbarNode) => !data.images?.length;

const isPlainPicture = (node: ToolbarNode) => standsAlone(node) && hasOnePicture(node);

export const promptReverseAction: NodeToolbarAction = {
  id: 'promptReverse',
  label: '反推',
  name: '提示词反推',
  icon: ScanText,
  togglesPanel: true,
  isAvailable: () => getCurrentConfigs()['promptReverse.enabled'],
};

export const downloadAction: NodeToolbarAction = {
  id: 'download',
  label: '下载',
  icon: Download,
  iconOnly: true,
  defaultHidden: true,
  run: ({ actions }) => actions.handleDownload(),
};

export const saveAction: NodeToolbarAction = {
  id: 'save',
  label: '保存到资产库',
  icon: BookmarkPlus,
  iconOnly: true,
  defaultHidden: true,
  run: ({ id }) => sendWindowEvent('orvex_save_node_to_library', { nodeId: id }),
};

const inNodeEditor = { iconOnly: true, isAvailable: standsAlone };

export const imageTools: NodeToolbarAction[] = [
  { id: 'slice', label: '切分', name: '切分图片', icon: Grid3x3, isAvailable: showsSlices },
  {
    id: 'edit',
    label: '编辑',
    name: '编辑图片',
    icon: Pencil,
    run: ({ actions }) => actions.handleEditImage(),
  },
  {
    id: 'retouch',
    label: 'AI修图',
    name: '在图上画箭头写字说明想法，AI 重新画一张',
    icon: WandSparkles,
    run: ({ actions }) => actions.handleRetouch(),
  },
  { id: 'elementEdit', label: '元素编辑', icon: Shapes, isAvailable: standsAlone },
  { id: 'collage', label: '拼图', icon: LayoutDashboard, run: ({ actions }) => actions.handleCollage() },
  {
    id: 'layers',
    label: '分层',
    name: '图片分层',
    icon: Layers,
    isAvailable: node => getCurrentConfigs()['layerSplit.enabled'] && hasOnePicture(node),
  },
  { id: 'adjust', label: '调色', icon: SlidersHorizontal, isAvailable: isPlainPicture },
  { id: 'lighting', label: '打光', icon: Lightbulb, isAvailable: isPlainPicture },
  { id: 'multiAngle', label: '多角度', icon: Rotate3d, isAvailable: isPlainPicture },
  { id: 'emotion', label: '表情', name: '表情调整', icon: Smile, isAvailable: isPlainPicture },
  promptReverseAction,
  { id: 'annotate', label: '标注', icon: Highlighter, ...inNodeEditor },
  { id: 'rotate', label: '旋转与镜像', icon: RotateCwSquare, ...inNodeEditor },
  { id: 'resize', label: '尺寸', icon: Scaling, ...inNodeEditor },
  { id: 'compress', label: '压缩', icon: Minimize2, ...inNodeEditor },
  downloadAction,
  saveAction,
];
