import type { CanvasNodeData } from '@/canvas/model/records';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { maskedError } from '@/models/errors/errorText';
import { version } from '../../../../../package.json';
import { appliedParams, chosenLooks, presentValues, type RunRecord, runRecordOf } from '../runFacts';
import { type ReportOptions, writeFailureReport } from './failureReport';
import { describeApiKeyForReport } from './reportIdentity';

interface ReportInput extends ReportOptions {
  data: CanvasNodeData;
}

function describeModel({ apiModel, modelName, lowCostFallbackReason: reason }: RunRecord) {
  const id = apiModel?.trim();
  if (!id) return undefined;
  const name = modelName?.trim() || getModelConfig(id)?.name;
  const model = name && name !== id ? `${name}（${id}）` : id;
  return reason ? `${model}\n回退原因：${maskedError(reason)}` : model;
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

export function buildErrorReportText({ data, ...options }: ReportInput): string {
  const run = runRecordOf(data);
  const rawTexts = new Set([run.errorRawMessage?.trim(), run.errorRawDetails?.trim()].filter(Boolean));
  return writeFailureReport(
    {
      message: run.errorMessage,
      error: [...rawTexts].join('\n'),
      startedAt: run.loadingStartedAt,
      run: [
        ['模型', describeModel(run)],
        ['参数选择', describeParams(run)],
      ],
    },
    options,
  );
}

/** The report of a node's failure on this installation. */
export const nodeReportText = (data: CanvasNodeData, options?: Pick<ReportInput, 'keepRaw' | 'appVersion'>) =>
  buildErrorReportText({
    data,
    appVersion: version,
    ...describeApiKeyForReport(data.keyProvider),
    ...options,
  });
