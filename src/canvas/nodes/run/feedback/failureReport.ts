import { lowLevelErrorCode } from '@/common/networkFaults';
import { maskSecrets } from '@/common/redact';
import { maskedError } from '@/models/errors/errorText';
import { errorParty, failureStepLabel } from '@/models/transport/failureCodes';
import { formatGenerationTime, presentValues } from '../runFacts';
import type { ReportIdentity } from './reportIdentity';

const verdicts = {
  'client-network': '你的网络',
  service: '我们的服务',
  unknown: '不确定（网络波动或服务端繁忙）',
};

export interface ReportOptions extends ReportIdentity {
  appVersion?: string;
  /** Leaves addresses and vendors' names in the raw error, for the maker's own support. Keys never stay. */
  keepRaw?: boolean;
}

interface FailureFacts {
  /** The message that the user has read. */
  message: string | undefined;
  /** The service's own message. */
  error: string;
  startedAt: number | undefined;
  /** The labelled facts of the run. */
  run: Parameters<typeof presentValues>[0];
}

/** Writes a technician's report about a failure. */
export function writeFailureReport(
  { message, error, startedAt, run }: FailureFacts,
  { userId, keyLabel, appVersion, keepRaw = false }: ReportOptions,
): string {
  const raw = maskSecrets(error);
  const code = lowLevelErrorCode(raw);
  const sections = presentValues([
    ['提示信息', message],
    ['原始错误', keepRaw ? raw : maskedError(raw)],
    ['失败环节', failureStepLabel(raw)],
    ['底层错误码', code],
    ['判定', code && verdicts[errorParty({ code })]],
    ...run,
    ['生成时间', formatGenerationTime(startedAt)],
    ['用户 ID', userId?.toString()],
    ['使用密钥', keyLabel],
    ['应用版本', appVersion],
  ]);
  return maskSecrets(sections.map(({ label, value }) => `【${label}】\n${value.trim()}`).join('\n\n'));
}
