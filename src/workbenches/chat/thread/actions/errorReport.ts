import { formatUnixTime } from '@/account/wallet/dates';
import { reportSections } from '@/canvas/nodes/run/feedback/reportSections';
import { maskSecrets } from '@/common/redact';
import { getErrorRuleTable } from '@/models/errors/errorText';
import { maskChannelText } from '@/models/errors/maskChannel';

interface ChatErrorReport {
  friendlyMessage?: string;
  rawError?: string;
  modelLabel?: string;
  /** The time of the failure, in ms. */
  timestamp?: number;
  appVersion?: string;
  /** Keeps addresses and vendors' names in the raw error, for the maker's own support. Keys are always masked. */
  keepRaw?: boolean;
  userId?: number | string;
  /** A description of the key, never the key itself. */
  keyLabel?: string;
}

function describeTime(ms = 0): string {
  if (!Number.isFinite(ms) || ms <= 0) return '';
  return `${formatUnixTime(ms / 1000, 'date')} ${formatUnixTime(ms / 1000, 'time')}`;
}

/** The report on a failed answer for the support; empty when nothing is known. */
export function buildChatErrorReport({ rawError = '', keepRaw = false, ...given }: ChatErrorReport): string {
  const raw = maskSecrets(rawError);
  return reportSections([
    ['错误提示', given.friendlyMessage],
    ['原始错误', keepRaw ? raw : maskChannelText(raw, getErrorRuleTable().vendors).text],
    ['对话模型', given.modelLabel],
    ['发生时间', describeTime(given.timestamp)],
    ['用户 ID', given.userId?.toString()],
    ['使用密钥', given.keyLabel],
    ['应用版本', given.appVersion],
  ]);
}
