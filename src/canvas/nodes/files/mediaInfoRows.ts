import type { Size } from '@/canvas/model/records';
import { assetHashOf, isAssetReference, toPlatformFilePath } from '@/common/assetUrl';
import { mediaKindLabels } from '@/common/mediaTypes';
import { isWebAddress } from '@/common/webAddress';
import type { MediaKind } from '../body/bodyRules';
import { formatPlayTime } from '../players/waveBars';

export interface MediaInfoRow {
  key: 'filePath' | 'type' | 'pixelSize' | 'duration' | 'fps' | 'codec';
  label: string;
  value: string;
  copyable?: boolean;
  /** The path to show in the system's file manager. */
  revealPath?: string;
  /** The file exists only at a web address. */
  remoteOnly?: boolean;
}

export interface VideoMeta {
  codec: string | null;
  fps: number | null;
}

export interface MediaFacts {
  kind: MediaKind;
  mediaUrl?: string;
  localFilePath?: string;
  isDesktop: boolean;
  platform?: string;
  pixelSize?: Size;
  durationSeconds?: number;
  videoMeta?: VideoMeta | null;
}

type RowValue = Omit<MediaInfoRow, 'key' | 'label'>;

function locationOf({
  mediaUrl = '',
  localFilePath,
  isDesktop,
  platform = '',
}: MediaFacts): RowValue | undefined {
  const isAsset = isAssetReference(mediaUrl);
  if (!isDesktop && (localFilePath || isAsset)) return { value: '文件由桌面版保存，在网页版中没有文件路径' };
  // A hash alone tells no folder.
  const path = localFilePath || (isAsset && !assetHashOf(mediaUrl) && toPlatformFilePath(mediaUrl, platform));
  if (path) return { value: path, copyable: true, revealPath: path };
  if (isAsset) return { value: mediaUrl, copyable: true };
  if (isWebAddress(mediaUrl)) return { value: mediaUrl, copyable: true, remoteOnly: true };
  return /^(data|blob):/.test(mediaUrl) ? { value: '内嵌数据（未保存为文件）' } : undefined;
}

/** A row for each fact that is known. */
export function buildMediaInfoRows(facts: MediaFacts): MediaInfoRow[] {
  const { kind, pixelSize, durationSeconds: seconds = 0 } = facts;
  const { fps, codec } = (kind === 'video' && facts.videoMeta) || {};
  const location = locationOf(facts);
  const row = (key: MediaInfoRow['key'], label: string, value: unknown) =>
    typeof value === 'string' && value ? [{ key, label, value }] : [];
  const duration = seconds < 60 ? `${Number(seconds.toFixed(1))} 秒` : formatPlayTime(seconds);
  return [
    ...(location ? [{ key: 'filePath' as const, label: '文件位置', ...location }] : []),
    ...row('type', '类型', mediaKindLabels[kind]),
    ...row('pixelSize', '尺寸', kind !== 'audio' && pixelSize && `${pixelSize.width} × ${pixelSize.height}`),
    ...row('duration', '时长', kind !== 'image' && seconds > 0 && Number.isFinite(seconds) && duration),
    ...row('fps', '帧率', fps && `${Number.isInteger(fps) ? fps : fps.toFixed(2)} fps`),
    ...row('codec', '解码器', codec),
  ];
}

/** Reads codec and frame rate from the text that ffmpeg writes about a file. */
export function parseVideoMeta(description: string): VideoMeta | null {
  const line = description.split('\n').find(one => one.includes(': Video: ')) ?? '';
  const codec = /: Video: (\w+)/.exec(line)?.[1] ?? null;
  const rate = Number(/([\d.]+)\s*fps/.exec(line)?.[1]);
  const fps = Number.isFinite(rate) && rate > 0 ? rate : null;
  return codec || fps ? { codec, fps } : null;
}
