import { type ReportOptions, writeFailureReport } from '@/canvas/nodes/run/feedback/failureReport';
import type { SpeechFailure, SpeechFailureContext } from './records';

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

function paramLinesOf({ context }: SpeechFailure): string[] {
  const params = context?.params?.map(param => param.trim()).filter(Boolean) ?? [];
  return context?.mode ? [`模式：${context.mode}`, ...params] : params;
}

function describeModel({ modelId = '', modelName = '' }: Partial<SpeechFailureContext>): string {
  return modelId && modelName && modelId !== modelName ? `${modelName}（${modelId}）` : modelName || modelId;
}

export function buildTtsFailureReport({
  failure,
  ...options
}: ReportOptions & { failure: SpeechFailure }): string {
  const { title, raw = '', context } = failure;
  return writeFailureReport(
    {
      message: title,
      error: raw.trim(),
      startedAt: context?.startedAt,
      run: [
        ['功能', context && featureOf(failure)],
        ['模型', context && describeModel(context)],
        ['参数选择', paramLinesOf(failure).join('\n')],
      ],
    },
    options,
  );
}
