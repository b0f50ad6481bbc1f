import { checkCancelled, PromptReverseError } from '../../asking/reverseError';
import { performanceLayout } from '../../media/sheets/planSheets';
import { performanceFields } from '../../model/performance';
import type { ModelAnswer } from '../../records';
import { askModel } from '../filmRun';
import { type Check, drawSheets } from './askAboutMotion';

const outputSchema = {
  segments: [{ start_ms: 0, end_ms: 0, ...Object.fromEntries(performanceFields) }],
  global_performance_summary: '',
};

/** Checks the facial expressions and actions in a film. Costs one request. */
export async function verifyPerformance({ run, frames, cuts, deadlineAt }: Check): Promise<ModelAnswer> {
  const { cfg, probe, signal } = run;
  const { videoPrompts, tuning } = cfg;
  checkCancelled(signal, '主分析已结束，停止表演校验请求。');
  if (Date.now() > deadlineAt) {
    throw new PromptReverseError('AI_REQUEST_TIMEOUT', '人物表情与动作时序校验超出时间预算，未发起请求。');
  }
  const { images, manifest } = await drawSheets(run, frames, performanceLayout);
  const question = {
    duration_ms: probe.durationMs,
    shot_boundaries_ms: cuts,
    performance_frame_manifest: manifest,
    output_schema: outputSchema,
  };
  return askModel(run, {
    model: cfg.models.vision,
    system: cfg.prompts.analysisSystem,
    user: videoPrompts.performanceAnalysisUser + JSON.stringify(question),
    images,
    temperature: tuning.temperature.aux,
    timeoutMs: tuning.timeoutMs.aux,
  });
}
