/** Reads what the account site answers when a user looks into an account or closes one. */
import type { AccountVerification, InspectionScanStatus } from '../bridge/accountApi';
import { isRecord } from '../isRecord';
import { isUsableText } from '../texts';
import { friendlyAccountError } from './accountErrors';
import { choiceOf, dataOf, messageOf, refuse, scanSessionOf } from './answers';

const scanStatuses: readonly InspectionScanStatus[] = [
  'pending',
  'scanned',
  'authorized',
  'confirmed',
  'failed',
  'expired',
];

/** The site's refusal in words for the user. Its code tells the page when a fresh proof is wanted. */
export function siteRefusal(answer: unknown, fallback: string) {
  const code = isRecord(answer) ? answer.code : undefined;
  return {
    ...refuse(friendlyAccountError(messageOf(answer, fallback))),
    ...(isUsableText(code) && { code }),
  };
}

function verificationOf(data: Record<string, unknown>): AccountVerification | undefined {
  const { overview, ticket } = data;
  return isRecord(overview) && typeof ticket === 'string' ? { overview, ticket } : undefined;
}

export function parseInspectTicket(answer: unknown) {
  if (!isRecord(answer)) return refuse('验证失败：响应格式错误');
  const data = dataOf(answer);
  if (!data) return siteRefusal(answer, '验证失败');
  const verification = verificationOf(data);
  return verification ? { success: true as const, data: verification } : refuse('验证响应缺少数据');
}

export function readMessage(answer: unknown, fallback: string) {
  if (!isRecord(answer) || answer.success !== true) return siteRefusal(answer, fallback);
  return { success: true as const, message: messageOf(answer) };
}

export function readScanSession(answer: unknown) {
  const data = dataOf(answer);
  if (!data) return siteRefusal(answer, '创建扫码会话失败');
  const session = scanSessionOf(data);
  return session ? { success: true as const, ...session } : refuse('扫码会话响应格式错误');
}

export function readScanProgress(answer: unknown) {
  const data = dataOf(answer);
  if (!data) return siteRefusal(answer, '查询扫码状态失败');
  const status = choiceOf(scanStatuses, data.status, 'expired');
  const verification = status === 'confirmed' ? verificationOf(data) : undefined;
  return {
    success: true as const,
    status,
    ...(verification && { data: verification }),
    ...(status === 'failed' && { message: messageOf(data, '查询失败，请稍后重试') }),
  };
}

export function readDeactivation(answer: unknown) {
  if (!isRecord(answer)) return refuse('注销失败：响应格式错误');
  if (answer.success !== true) return siteRefusal(answer, '注销失败');
  return { success: true as const, selfDeactivated: dataOf(answer)?.self_deactivated === true };
}
