import type { AccountUser } from '@/account/records';
import { userService } from '@/account/userService';
import type { FeedbackQr } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { trimmedText } from '@/common/texts';
import { AdminApiError, callAdminApi } from '@/platform/adminApi';
import { readIdentitySource } from '@/platform/identity';
import type { AvatarRequest, NodeErrorReport } from './errorReport';

/** The support contact of the feature configuration, of an answer or of a node. It may stand inside a switch. */
export function parseServiceQr(value: unknown): FeedbackQr | null {
  if (!isRecord(value)) return null;
  if (isRecord(value.qr)) return value.enabled === false ? null : parseServiceQr(value.qr);
  const [title = '', link] = [value.title, value.link].map(trimmedText);
  return link ? { title, link } : null;
}

export function readFeedbackAnswer(answer: unknown): { id: number; qr: FeedbackQr | null } {
  const outer = isRecord(answer) ? answer : {};
  // A refusal may come with the status of a success.
  if (outer.success === false)
    throw new AdminApiError(String(outer.message ?? '反馈被拒绝'), String(outer.code));
  const { id, qr } = !('id' in outer || 'qr' in outer) && isRecord(outer.data) ? outer.data : outer;
  return { id: Number(id) || 0, qr: parseServiceQr(qr) };
}

/** Sends the report that is built for the user who is logged in. */
export async function submitFeedback(buildReport: (user: AccountUser) => NodeErrorReport | AvatarRequest) {
  const user = userService.getCurrentUser();
  const identity = readIdentitySource();
  if (!user || !identity) throw new AdminApiError('未登录，无法反馈', 'NO_IDENTITY');
  return readFeedbackAnswer(await callAdminApi('POST', '/api/feedback', buildReport(user), identity));
}

export function describeFeedbackFailure(error: unknown): string {
  const code = error instanceof AdminApiError && error.code;
  if (code === 'NO_IDENTITY') return '请先登录后再反馈';
  return code === 'OVERSEA_EDITION' ? '当前版本暂不支持反馈' : '反馈失败，请稍后重试';
}
