import type { ReportIdentity } from '@/canvas/nodes/run/feedback/reportIdentity';
import { reportSections } from '@/canvas/nodes/run/feedback/reportSections';
import { maskSecrets } from '@/common/redact';
import { errorSolutionOf, humanizeErrorText, maskedError } from '@/models/errors/errorText';
import { mayBeCharged } from '@/models/transport/failure';
import { findAvatarDriver } from '../../drivers';
import type { PendingClip } from '../../records';
import { wasInterrupted } from '../../store/pendingClips';

type Failed = Pick<PendingClip, 'error' | 'request'>;

/** Without its keys, also where the words for the user repeat it. */
const rawOf = (error: string | undefined) => maskSecrets(error?.trim() ?? '');

/** The user's text about a clip that couldn't be made; empty without an error. */
export const friendlyClipError = (error: string | undefined): string =>
  rawOf(error) && humanizeErrorText(rawOf(error));

export const clipErrorNote = (error: string | undefined): string | undefined =>
  rawOf(error) ? errorSolutionOf(rawOf(error)) : undefined;

export const clipFeatureLabel = ({ request }: Pick<PendingClip, 'request'>): string =>
  request.input.originKind === 'video' ? '视频生数字人' : '图片生数字人';

/** The clip's model; nothing for a clip that was made from a film: it has no driver. */
export function clipModelOf({
  request,
}: Pick<PendingClip, 'request'>): { id: string; label: string } | undefined {
  const driver = findAvatarDriver(request.input.driver);
  return driver && { id: driver.apiModel, label: driver.label };
}

interface ClipReport extends ReportIdentity {
  job: Failed;
  appVersion?: string;
  /** Leaves addresses and vendors' names in the error, for the maker's own support. Keys never stay. */
  keepRaw?: boolean;
}

export function buildClipFailureReport({ job, appVersion, userId, keyLabel, keepRaw }: ClipReport): string {
  const raw = rawOf(job.error);
  return reportSections([
    ['提示信息', friendlyClipError(raw)],
    ['原始错误', keepRaw ? raw : maskedError(raw)],
    ['功能', clipFeatureLabel(job)],
    ['模型', clipModelOf(job)?.label],
    ['数字人', job.request.name],
    ['用户 ID', userId?.toString()],
    ['使用密钥', keyLabel],
    ['应用版本', appVersion],
  ]);
}

/** Whether "重试" costs again. */
export function describeClipBilling({
  clip,
  task,
  error = '',
}: Partial<Pick<PendingClip, 'clip' | 'task' | 'error'>>): string {
  if (clip) return '点「重试」只存入数字人库，不再计费。';
  if (task) return '这次生成已经提交；点「重试」会取回它的结果，不再计费。';
  if (wasInterrupted(error))
    return '软件关闭时生成仍在进行，该次可能已计费；点「重试」会重新生成一次，按这一次计费。';
  if (mayBeCharged(error))
    return '没有收到提交结果，该次可能已计费，请先核对消费记录；点「重试」会重新生成一次，按这一次计费。';
  return '没生成出来的部分会自动退款；点「重试」会重新生成一次，按这一次计费。';
}
