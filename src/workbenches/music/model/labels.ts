import { firstCharacters } from '@/common/characters';
import { clockText, dayText, twoDigits } from '@/common/timeTexts';
import type { MusicAudioRef, MusicStepName, MusicWork } from './musicWork';

/** The title as it shows. */
export const songTitle = ({ title }: Pick<MusicWork, 'title'>): string => title.trim() || '未命名作品';

/** In characters. */
export const longestTitle = 40;

const remixMark = '（改编版）';

/** A remix of a remix says so once. */
export function remixTitle(source: Pick<MusicWork, 'title'>): string {
  const title = songTitle(source);
  const plain = title.endsWith(remixMark) ? title.slice(0, -remixMark.length) : title;
  return firstCharacters(plain, longestTitle - remixMark.length) + remixMark;
}

export const kindLabel = (kind: MusicWork['kind']): string => (kind === 'remix' ? '改编' : '创作');

const stepLabels: Record<MusicStepName, string> = {
  'write-lyrics': '正在作词',
  'name-title': '正在起名',
  'upload-reference': '正在上传参考音乐',
  'upload-vocal': '正在提取人声',
  'upload-instrumental': '正在上传参考伴奏',
  'cover-preprocess': '正在分析原曲',
  generate: '正在生成音乐',
  stretch: '正在调整速度',
  stems: '正在分离音轨',
};

export const stepLabel = (name: MusicStepName): string => stepLabels[name] ?? '正在生成';

/** When the song was ordered, or ordered again. */
export const songStartedAt = ({ job, createdAt }: Pick<MusicWork, 'job' | 'createdAt'>): number =>
  job?.startedAt ?? createdAt;

/** Minutes and seconds. */
export function formatSongTime(seconds: number | undefined): string {
  if (seconds === undefined || !Number.isFinite(seconds)) return '--:--';
  const whole = Math.max(0, Math.floor(seconds));
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`;
}

export function formatSongDate(time: number, now = new Date()): string {
  const date = new Date(time);
  return date.getFullYear() === now.getFullYear()
    ? `${dayText(date)} ${clockText(date)}`
    : `${date.getFullYear()}-${dayText(date)}`;
}

/** The reason of a failure, as the user reads it. */
export const failureHint = ({ failReason }: Pick<MusicWork, 'failReason'>): string =>
  failReason?.trim() || '生成失败，请重试';

const knownExtensions = /\.(mp3|m4a|aac|wav|flac|ogg|opus|mid|midi|zip)$/i;

/** The extension of the song's own file; "mp3" where nothing tells. */
export function songAudioExtension(audio: MusicAudioRef): string {
  if (audio.format) return audio.format;
  for (const address of [audio.assetUrl, audio.localFilePath, audio.remoteUrl]) {
    const [, extension] = knownExtensions.exec((address ?? '').replace(/[?#].*$/, '')) ?? [];
    if (extension) return extension.toLowerCase();
  }
  return 'mp3';
}
