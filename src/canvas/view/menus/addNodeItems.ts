import {
  AudioLines,
  BookImage,
  Box,
  Globe,
  ImageIcon,
  type LucideIcon,
  Mic,
  Music,
  Type,
  Video,
} from 'lucide-react';
import { newNodeSize, onNodeDrop } from '@/canvas/model/commands/addNodes';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { createConfigNodeData, createEmptyPanoramaNodeData } from '@/canvas/model/newNodeData';
import { placeInView } from '@/canvas/model/placement/placeInView';
import type { CanvasNodeData, Point } from '@/canvas/model/records';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { commandNeighbours } from '../commands/neighbours';

export interface AddNodeItem {
  key: string;
  icon: LucideIcon;
  label: string;
  createData(): CanvasNodeData;
}

export function createDirector3dNodeData(): CanvasNodeData {
  const id = `director-camera-${Date.now()}`;
  const place = { x: 0, y: 1.7, z: 6.5, targetX: 0, targetY: 1.5, targetZ: 0 };
  return {
    nodeKind: 'director3d',
    prompt: '3D导演台',
    status: 'idle',
    director3dFrame: 'none',
    director3dElements: [],
    director3dCameras: [{ id, name: 'A机位', ...place, fov: 42, frame: 'none' }],
    director3dActiveCameraId: id,
    director3dViewportMode: 'director',
    director3dOrbitYaw: 0.1,
    director3dOrbitPitch: 0.24,
    director3dOrbitDistance: 9,
    director3dOrbitTargetX: 0,
    director3dOrbitTargetY: 1.4,
    director3dOrbitTargetZ: 0,
  };
}

const item = (
  key: string,
  label: string,
  icon: LucideIcon,
  createData: () => CanvasNodeData,
): AddNodeItem => ({
  key,
  label,
  icon,
  createData,
});

/** The kinds of node that the user can add now: those whose workbench is there and isn't switched off. */
export function buildAddNodeItems(): AddNodeItem[] {
  const { hasWorkbench, createKouboNodeData } = commandNeighbours;
  const features = getCurrentConfigs();
  return [
    item('text', '文本节点', Type, () => ({ mode: 'TEXT' })),
    item('image', '图片节点', ImageIcon, () => createConfigNodeData('IMAGE')),
    item('video', '视频节点', Video, () => createConfigNodeData('VIDEO')),
    item('audio', '音频节点', AudioLines, () => createConfigNodeData('AUDIO')),
    hasWorkbench('panorama') && item('panorama', '720 全景节点', Globe, createEmptyPanoramaNodeData),
    hasWorkbench('director3d') && item('director3d', '3D 导演台节点', Box, createDirector3dNodeData),
    hasWorkbench('comic') &&
      item('comic', '一键漫画节点', BookImage, () => ({ nodeKind: 'comic', status: 'idle' })),
    features['koubo.enabled'] && createKouboNodeData && item('koubo', '口播节点', Mic, createKouboNodeData),
    features['music.enabled'] &&
      hasWorkbench('music') &&
      item('music', '音乐工作台', Music, () => ({ nodeKind: 'music', status: 'idle' })),
  ].flatMap(offered => offered || []);
}

/** Adds a node of that kind and selects it; without a point, in a free place in view. */
export function addNode({ createData }: AddNodeItem, point?: Point, sourceIds?: readonly string[]): void {
  const position = point ?? placeInView({ block: newNodeSize });
  const id = onNodeDrop('UNIVERSAL', position, createData(), sourceIds);
  if (id) selectNodes([id]);
}
