import { File, FileText, Image, type LucideIcon, Music, Video } from 'lucide-react';
import type { NodePreview } from '@/canvas/model/nodePreview';

interface FaceKind {
  name: string;
  icon: LucideIcon;
  /** Tells the user what a double-click does. Kinds without a preview have no hint. */
  hint?: string;
}

export const faceKinds: Record<NodePreview['kind'], FaceKind> = {
  image: { name: '图片', icon: Image, hint: '双击放大' },
  video: { name: '视频', icon: Video, hint: '双击大屏播放' },
  audio: { name: '音频', icon: Music, hint: '双击播放或暂停' },
  text: { name: '文本', icon: FileText, hint: '双击查看全文' },
  'empty-image': { name: '图片节点', icon: Image },
  'empty-video': { name: '视频节点', icon: Video },
  'empty-audio': { name: '音频节点', icon: Music },
  other: { name: '节点', icon: File },
};

export const isEmptyFace = ({ kind }: NodePreview) => kind.startsWith('empty-');

export const opensPreview = ({ kind }: NodePreview) => faceKinds[kind].hint !== undefined;

/** The lines of a card's peek: what it is, where it lies, and what the hand can do with it there. */
export function describeFace(face: NodePreview, place: string, usage: string, beforeHint: string): string[] {
  const { name, hint } = faceKinds[face.kind];
  return [
    `类型：${name}`,
    ...(face.text ? [`字数：${[...face.text].length}`] : []),
    ...(face.loading ? ['状态：生成中'] : []),
    `所在：${place}`,
    hint ? `${usage}${beforeHint}${hint}` : usage,
  ];
}
