import { create } from 'zustand';
import type { Size } from '@/canvas/model/records';
import { computeTargetSize, type ResolutionPreset } from '@/canvas/nodes/editors/sizing/transcoding';
import type { TranscodeOrder } from '@/canvas/nodes/players/startTranscode';
import type { TranscodeFormat, TranscodeQuality } from '@/common/bridge/mediaOpsApi';

export const formats: readonly { value: TranscodeFormat; label: string; short: string }[] = [
  { value: 'mp4-h264', label: 'MP4（H.264，兼容性最好）', short: 'MP4' },
  { value: 'mp4-h265', label: 'MP4（H.265，体积更小）', short: 'H.265' },
  { value: 'mov', label: 'MOV（H.264）', short: 'MOV' },
  { value: 'webm-vp9', label: 'WebM（VP9）', short: 'WebM' },
  { value: 'gif', label: 'GIF 动图', short: 'GIF' },
];

export const resolutions: readonly { value: ResolutionPreset; label: string }[] = [
  { value: 'source', label: '原始' },
  ...(['2160p', '1440p', '1080p', '720p', '480p', '360p'] as const).map(value => ({ value, label: value })),
  { value: 'custom', label: '自定义' },
];

export const frameRates = [
  { value: 'source', label: '原始' },
  ...['15', '24', '25', '30', '50', '60'].map(value => ({ value, label: value })),
];

export const qualities: readonly { value: TranscodeQuality; label: string }[] = [
  { value: 'high', label: '高' },
  { value: 'medium', label: '中' },
  { value: 'low', label: '低' },
];

interface TranscodeChoices {
  format: TranscodeFormat;
  fps: string;
  quality: TranscodeQuality;
  keepAudio: boolean;
  locksAspect: boolean;
}

/** The user's choices, which are kept for the next film, except the size. */
export const useTranscodeChoices = create<TranscodeChoices>(() => ({
  format: 'mp4-h264',
  fps: 'source',
  quality: 'medium',
  keepAudio: true,
  locksAspect: true,
}));

interface Resolution {
  preset: ResolutionPreset;
  source: Size | null;
  custom: Size | null;
}

/** The request to the host, and the new node's name: "1080p MP4 30fps". */
export function planTranscode(
  { format, fps, quality, keepAudio }: TranscodeChoices,
  { preset, source, custom }: Resolution,
): Pick<TranscodeOrder, 'settings' | 'nameSuffix'> & { size: Size | null } {
  const size = computeTargetSize(source, preset, custom);
  const rate = fps === 'source' ? undefined : Number(fps);
  const sizeText = size && (preset === 'custom' ? `${size.width}×${size.height}` : preset);
  const formatText = formats.find(({ value }) => value === format)?.short;
  return {
    size,
    settings: { format, quality, fps: rate, keepAudio: keepAudio && format !== 'gif', ...size },
    nameSuffix: [sizeText, formatText, rate && `${rate}fps`].filter(Boolean).join(' '),
  };
}
