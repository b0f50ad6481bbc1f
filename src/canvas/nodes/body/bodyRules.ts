import { hasMadeMedia, hasNodeMedia, hasSeveralImages } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { isUsableText } from '@/common/texts';
import { platformHost } from '@/platform/platformHost';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import type { NodeBodyKind } from '../registry/records';
import { mediaSourcesOf, type ResolvedMedia } from './media/resolveNodeMedia';

export type MediaKind = 'image' | 'video' | 'audio';

export type BodyChoice = NodeBodyKind | 'deck' | 'config' | 'media' | 'loading' | 'text';

export function chooseBody(data: CanvasNodeData): BodyChoice {
  if (data.foldStack) return 'deck';
  if (data.depthVideo && !data.video) return 'depthVideo';
  // A workflow node is an ordinary result.
  if (data.nodeKind && data.nodeKind !== 'comfyui') return data.nodeKind;
  // An upload into a config node leaves its mark on, so media come first.
  if (hasNodeMedia(data)) return 'media';
  if (data.status === 'loading') return 'loading';
  return data.configNode ? 'config' : 'text';
}

/** The picture that a node held before the run that fills it now. */
export function previousPictureOf({ previousResult = {} }: CanvasNodeData): string | undefined {
  return [previousResult.thumbnail, previousResult.image].find(isUsableText);
}

/** The kind of medium that a node holds or is going to hold. */
export function mediaKindOf({ video, audio, mode }: CanvasNodeData): MediaKind {
  if (video || mode === 'VIDEO') return 'video';
  return audio || mode === 'AUDIO' ? 'audio' : 'image';
}

export const isGridOpen = (data: CanvasNodeData) =>
  hasSeveralImages(data) && data.isMultiImageExpanded === true;

export function missingMediaLabel({ video, audio }: CanvasNodeData): string {
  if (video) return '视频文件已删除';
  return audio ? '音频文件已删除' : '原图文件已删除';
}

/** A failure of a node whose medium is there and stays in sight. */
export function noticeBesideMedium(data: CanvasNodeData): string | undefined {
  if (data.status === 'error' && hasMadeMedia(data)) return data.errorMessage?.trim() || '生成失败';
  if (data.status !== 'success' || !data.mediaUnstored) return undefined;
  return platformHost.kind === 'web' ? '未同步到云端，正在重试' : '未保存到本机，正在重试';
}

/** The file is gone and no thumbnail or poster is left to stand for it. */
export function shouldShowMissingPlaceholder(data: CanvasNodeData, media: ResolvedMedia): boolean {
  if (!data.mediaMissing || isGridOpen(data)) return false;
  if (media.resolvedAudio) return true;
  if (media.resolvedVideo) return !media.resolvedVideoPoster;
  return !media.resolvedImage || media.resolvedImage === toDisplayMediaUrl(mediaSourcesOf(data).image);
}
