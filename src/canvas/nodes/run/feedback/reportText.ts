import type { CanvasNodeData } from '@/canvas/model/records';
import { lowLevelErrorCode } from '@/common/networkFaults';
import { maskSecrets } from '@/common/redact';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { getErrorRuleTable } from '@/models/errors/errorText';
import { maskChannelText } from '@/models/errors/maskChannel';
import { errorParty, failureStepLabel } from '@/models/transport/failureCodes';
import { version } from '../../../../../package.json';
import {
  appliedParams,
  chosenLooks,
  formatGenerationTime,
  presentValues,
  type RunRecord,
  runRecordOf,
} from '../runFacts';
import { describeApiKeyForReport, type ReportIdentity } from './reportIdentity';

interface ReportInput extends ReportIdentity {
  data: CanvasNodeData;
  appVersion?: string;
  /** Leaves addresses and vendors' names in the raw error, for the maker's own support. Keys never stay. */
  keepRaw?: boolean;
}

const verdicts = {
  'client-network': '你的网络',
  service: '我们的服务',
  unknown: '不确定（网络波动或服务端繁忙）',
};

function describeModel({ apiModel, modelName, lowCostFallbackReason: reason }: RunRecord) {
  const id = apiModel?.trim();
  if (!id) return undefined;
  const name = modelName?.trim() || getModelConfig(id)?.name;
  const model = name && name !== id ? `${name}（${id}）` : id;
  return reason ? `${model}\n回退原因：${reason}` : model;
}

function describeParams(run: RunRecord): string {
  const { aspectRatio, imageSize, videoSize, duration, seed } = appliedParams(run);
  const looks = chosenLooks(run);
  function counted(unit: string, ...lists: (string[] | undefined)[]) {
    const count = lists.find(list => list?.length)?.length;
    return count && `${count} ${unit}`;
  }
  return presentValues([
    ['配置', run.paramsSummary],
    ['模式', run.mode],
    ['任务类型', run.taskType],
    ['比例', aspectRatio],
    ['分辨率', run.resolution || videoSize || imageSize],
    ['画质', run.quality],
    ['时长', duration],
    ['种子', seed],
    ['参考图', counted('张', run.refImages, run.apiRefImages)],
    ['参考视频', counted('个', run.refVideos, run.apiRefVideos)],
    ['参考音频', counted('个', run.refAudios)],
    ['负向提示词', run.negativePrompt],
    ['滤镜', looks.filter],
    ['风格', looks.style],
    ['功能', run.viewModeName || looks.viewMode],
  ])
    .map(({ label, value }) => `${label}：${value}`)
    .join('\n');
}

/** What a technician needs to know about a failed run. */
export function buildErrorReportText({ data, appVersion, keepRaw, userId, keyLabel }: ReportInput): string {
  const run = runRecordOf(data);
  const rawTexts = new Set([run.errorRawMessage?.trim(), run.errorRawDetails?.trim()].filter(Boolean));
  const raw = maskSecrets([...rawTexts].join('\n'));
  const code = lowLevelErrorCode(raw);
  const sections = presentValues([
    ['提示信息', run.errorMessage],
    ['原始错误', keepRaw ? raw : maskChannelText(raw, getErrorRuleTable().vendors).text],
    ['失败环节', failureStepLabel(raw)],
    ['底层错误码', code],
    ['判定', code && verdicts[errorParty({ code })]],
    ['模型', describeModel(run)],
    ['参数选择', describeParams(run)],
    ['生成时间', formatGenerationTime(run.loadingStartedAt)],
    ['用户 ID', userId?.toString()],
    ['使用密钥', keyLabel],
    ['应用版本', appVersion],
  ]);
  return maskSecrets(sections.map(({ label, value }) => `【${label}】\n${value.trim()}`).join('\n\n'));
}

/** The report of a node's failure on this installation. */
export const nodeReportText = (data: CanvasNodeData, options?: Pick<ReportInput, 'keepRaw' | 'appVersion'>) =>
  buildErrorReportText({
    data,
    appVersion: version,
    ...describeApiKeyForReport(data.keyProvider),
    ...options,
  });
