import type { ReportIdentity } from '@/canvas/nodes/run/feedback/reportIdentity';
import { reportSections } from '@/canvas/nodes/run/feedback/reportSections';
import { maskSecrets } from '@/common/redact';
import { maskedError } from '@/models/errors/errorText';
import { engineName } from '../../model/engines';
import { failureHint, kindLabel, songTitle } from '../../model/labels';
import type { MusicWork } from '../../model/musicWork';

export type FailedSong = Pick<MusicWork, 'title' | 'kind' | 'engine' | 'failReason' | 'failRaw'>;

/** Stands with every song that failed. */
export const failedSongNote = '失败的作品不会自动重新提交。可以重试，或用「重新编辑」调整内容后再生成。';

/** For whoever reads a report: where in the studio it happened. */
export const songFeature = ({ kind }: Pick<MusicWork, 'kind'>): string => `音乐工作台·${kindLabel(kind)}`;

export const rawFailure = ({ failRaw }: FailedSong): string => failRaw?.trim() ?? '';

interface ReportOptions extends ReportIdentity {
  appVersion?: string;
  /** Leaves the vendors' names in, for the maker's own support. Keys never stay. */
  keepRaw?: boolean;
}

/** A report on a song that failed, for a technician. */
export function buildSongFailureReport(
  song: FailedSong,
  { userId, keyLabel, appVersion, keepRaw = false }: ReportOptions = {},
): string {
  const raw = rawFailure(song);
  return reportSections([
    ['提示信息', failureHint(song)],
    ['原始错误', keepRaw ? maskSecrets(raw) : maskedError(raw)],
    ['功能', songFeature(song)],
    ['模型', engineName(song.engine)],
    ['作品', songTitle(song)],
    ['用户 ID', userId?.toString()],
    ['使用密钥', keyLabel],
    ['应用版本', appVersion],
  ]);
}
