import {
  AudioLines,
  Camera,
  Clapperboard,
  Combine,
  Contrast,
  FastForward,
  FileCog,
  Gauge,
  Scissors,
  Wrench,
} from 'lucide-react';
import { addExtendLauncher } from '@/canvas/view/results/nodeRequests';
import { isRecord } from '@/common/isRecord';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { canEditMedia, type MediaJob } from '@/storage/media/hostJobs';
import { platformMedia } from '@/storage/media/platformMedia';
import { loadVideoMetadata } from '@/storage/media/videos';
import type { ToolbarNode } from '../registry/records';
import { promptReverseAction, standsAlone } from './imageTools';
import type { DesktopFeature, NodeToolbarAction } from './records';

const desktopFeature = (job: MediaJob, name: string, shortName = name): DesktopFeature => ({
  isPresent: () => canEditMedia(job),
  name,
  tip: `网页版不支持${shortName}，点击了解桌面版`,
});

const filmOf = ({ id, data }: ToolbarNode) => ({ nodeId: id, videoUrl: data.video ?? '' });

const shortestExtendableSeconds = 4;

/** 0 when it can't be told. */
async function probeSeconds(url: string): Promise<number> {
  const video = Object.assign(document.createElement('video'), { muted: true, preload: 'metadata' });
  const release = await loadVideoMetadata(video, toDisplayMediaUrl(url), 'video/mp4', {
    timeoutMs: 2000,
  }).catch(() => undefined);
  const seconds = Number.isFinite(video.duration) ? video.duration : 0;
  video.removeAttribute('src');
  video.load();
  release?.();
  return seconds;
}

async function extendVideo(node: ToolbarNode) {
  const film = filmOf(node);
  if (!canEditMedia('trimVideo') || !platformMedia().saveVideo) return addExtendLauncher(film);
  const seconds = await probeSeconds(film.videoUrl);
  if (seconds > 0 && seconds < shortestExtendableSeconds) toast.warning('视频需大于 4 秒');
  else sendWindowEvent('orvex_open_video_extend_picker', film);
}

function openTranscode(node: ToolbarNode) {
  const { mediaBox, duration } = node.data;
  const { sourceWidth, sourceHeight } = isRecord(mediaBox) ? mediaBox : {};
  const [width, height] = [Number(sourceWidth), Number(sourceHeight)];
  sendWindowEvent('video-transcode-open', {
    ...filmOf(node),
    sourceSize: width > 0 && height > 0 ? { width, height } : null,
    durationSeconds: Number(duration) || null,
  });
}

export const videoTools: NodeToolbarAction[] = [
  { id: 'frame', label: '抽帧', icon: Camera },
  { id: 'extend', label: '延长', name: '视频延长', icon: FastForward, run: extendVideo },
  {
    id: 'videoEdit',
    label: '编辑',
    name: '编辑视频（抽帧/切分）',
    icon: Clapperboard,
    run: node => sendWindowEvent('orvex_open_frame_extractor', filmOf(node)),
  },
  {
    id: 'extractAudio',
    label: '音频分离',
    name: '音频分离（双产出）',
    icon: AudioLines,
    needs: desktopFeature('extractAudio', '音频分离'),
    run: node => sendWindowEvent('orvex_extract_audio_task', filmOf(node)),
  },
  {
    id: 'transcode',
    label: '转码',
    name: '视频转码（格式 / 分辨率 / 帧率）',
    icon: FileCog,
    needs: desktopFeature('transcodeVideo', '视频转码', '转码'),
    run: openTranscode,
  },
  {
    id: 'depthVideo',
    label: '黑白深度',
    name: '黑白深度视频（免费）',
    icon: Contrast,
    isAvailable: standsAlone,
    needs: desktopFeature('trimVideo', '黑白深度视频'),
  },
  promptReverseAction,
  { id: 'videoTools', label: '视频工具', icon: Wrench },
];

const audioEditor = (tab: 'trim' | 'speed') => ({
  id: tab,
  isAvailable: standsAlone,
  needs: desktopFeature('editAudio', '音频编辑'),
  run: ({ id, data }: ToolbarNode) =>
    sendWindowEvent('audio-editor-open', { nodeId: id, audioUrl: data.audio ?? '', tab }),
});

export const audioTools: NodeToolbarAction[] = [
  { label: '截取', icon: Scissors, ...audioEditor('trim') },
  { label: '变速', icon: Gauge, ...audioEditor('speed') },
  {
    id: 'concat',
    label: '拼接',
    icon: Combine,
    needs: desktopFeature('concatAudio', '音频拼接'),
    run: ({ id }) => sendWindowEvent('audio-concat-open', { nodeId: id }),
  },
];
