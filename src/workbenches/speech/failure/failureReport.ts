import type { ReportIdentity } from '@/canvas/nodes/run/feedback/reportIdentity';
import { formatGenerationTime, presentValues } from '@/canvas/nodes/run/runFacts';
import { lowLevelErrorCode } from '@/common/networkFaults';
import { maskSecrets } from '@/common/redact';
import { getErrorRuleTable } from '@/models/errors/errorText';
import { maskChannelText } from '@/models/errors/maskChannel';
import { errorParty, failureStepLabel } from '@/models/transport/failureCodes';
import type { SpeechFailure, SpeechFailureContext } from './records';

const verdicts = {
  'client-network': '你的网络',
  service: '我们的服务',
  unknown: '不确定（网络波动或服务端繁忙）',
};

const features: Record<SpeechFailureContext['page'], string> = {
  library: '配音工具·音色库',
  speech: '配音工具·语音合成',
  'audio-gen': '配音工具·音频生成',
  'voice-clone': '配音工具·声音复刻',
  'voice-design': '配音工具·音色设计',
};

/** For whoever reads a report: where in the editor it happened. */
export const featureOf = ({ context }: SpeechFailure): string =>
  context ? features[context.page] : '配音工具';

export function paramLinesOf({ context }: SpeechFailure): string[] {
  const params = context?.params?.map(param => param.trim()).filter(Boolean) ?? [];
  return context?.mode ? [`模式：${context.mode}`, ...params] : params;
}

function describeModel({ modelId = '', modelName = '' }: Partial<SpeechFailureContext>): string {
  return modelId && modelName && modelId !== modelName ? `${modelName}（${modelId}）` : modelName || modelId;
}

/** What a technician needs to know about a failed speech. */
export function buildTtsFailureReport({
  failure,
  appVersion,
  userId,
  keyLabel,
  keepRaw = false,
}: ReportIdentity & {
  failure: SpeechFailure;
  appVersion?: string;
  /** Leaves addresses and vendors' names in the raw error, for the maker's own support. Keys never stay. */
  keepRaw?: boolean;
}): string {
  const { title, context } = failure;
  const raw = maskSecrets(failure.raw?.trim() ?? '');
  const code = lowLevelErrorCode(raw);
  const sections = presentValues([
    ['提示信息', title],
    ['原始错误', keepRaw ? raw : maskChannelText(raw, getErrorRuleTable().vendors).text],
    ['失败环节', failureStepLabel(raw)],
    ['底层错误码', code],
    ['判定', code && verdicts[errorParty({ code })]],
    ['功能', context && featureOf(failure)],
    ['模型', context && describeModel(context)],
    ['参数选择', paramLinesOf(failure).join('\n')],
    ['生成时间', formatGenerationTime(context?.startedAt)],
    ['用户 ID', userId?.toString()],
    ['使用密钥', keyLabel],
    ['应用版本', appVersion],
  ]);
  return maskSecrets(sections.map(({ label, value }) => `【${label}】\n${value.trim()}`).join('\n\n'));
}
