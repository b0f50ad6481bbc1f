import {
  checkCancelled,
  isReverseError,
  PromptReverseError,
  type ReverseErrorCode,
} from '../../asking/reverseError';
import { intervalKey } from '../../model/checkpoint';
import { normaliseMotionPhases } from '../../model/motionPhases';
import { spanText, textOf } from '../../model/values';
import type { Fields, Interval, ModelAnswer, MotionPhase } from '../../records';
import { askOnce } from '../filmRun';
import { askAboutMotion, type Check, FramesMissing, framesOf } from './askAboutMotion';
import { motionWindows } from './motionWindows';
import { parseMotionSegments } from './parseMotionSegments';
import { stopsAllQuestions } from './stopping';

/** Errors that every further window would meet too. */
const hopelessCodes: ReadonlySet<ReverseErrorCode> = new Set<ReverseErrorCode>([
  'AI_CONFIG_INCOMPLETE',
  'AI_AUTH_FAILED',
  'AI_PERMISSION_DENIED',
  'AI_MODEL_UNAVAILABLE',
]);

const summaryOf = ({ json }: ModelAnswer) => textOf(json.global_motion_summary);

/** Checks the film's movement in closely spaced frames. Windows that can't be checked leave a warning. */
export async function verifyMotion(check: Check): Promise<ModelAnswer> {
  const { run, frames, deadlineAt } = check;
  const { signal, probe } = run;
  const { durationMs } = probe;
  const whole = { startMs: 0, endMs: durationMs };
  const windows = motionWindows(durationMs);
  const stopText = '主分析已结束，停止剩余运镜请求。';
  checkCancelled(signal, stopText);
  if (windows.length === 1) {
    const { json, raw } = await askAboutMotion(check, frames, whole);
    const segments = Array.isArray(json.segments) ? json.segments : [];
    const global_motion_summary = textOf(json.global_motion_summary);
    return { json: { segments, global_motion_summary, warnings: [] }, raw };
  }

  const segments: MotionPhase[] = [];
  const summaries: string[] = [];
  const warnings: string[] = [];
  const raw: Record<string, string> = {};
  const withoutFrames: Interval[] = [];

  const askAboutWindow = (window: Interval) =>
    askOnce(run, `motion ${intervalKey(window)}`, async () => {
      const read = (json: Fields) => parseMotionSegments(json, window);
      const answer = await askAboutMotion(check, await framesOf(check, window), window, read);
      return { ...answer, json: { ...answer.json, segments: read(answer.json) } };
    });

  /** Notes a window's failure, and answers whether the remaining windows may still be checked. */
  function noteFailure(error: unknown, window: Interval): boolean {
    const span = spanText(window.startMs, window.endMs);
    if (error instanceof FramesMissing) {
      warnings.push(`${span}秒运镜补帧未完成，保留主分析且标记待核查：${error.message}`);
      withoutFrames.push(window);
      return true;
    }
    const isLocal = error instanceof PromptReverseError && !isReverseError(error, 'TASK_CANCELLED');
    if (!isLocal || stopsAllQuestions(error)) throw error;
    warnings.push(`${span}秒运镜校验未完成，保留主分析且标记待核查：${error.message}`);
    if (!hopelessCodes.has(error.code)) return true;
    const rest = spanText(window.startMs, durationMs);
    warnings.push(`上游配置或权限异常，停止剩余 ${rest} 秒的运镜请求。`);
    return false;
  }

  let mayAsk = true;
  for (const [at, window] of windows.entries()) {
    checkCancelled(signal, stopText);
    if (Date.now() > deadlineAt) {
      const rest = spanText(window.startMs, durationMs);
      warnings.push(`运镜校验超出时间预算，停止剩余 ${rest} 秒的运镜请求。`);
      mayAsk = false;
    }
    if (!mayAsk) break;
    run.log('motion', `window ${at + 1}/${windows.length} ${window.startMs}-${window.endMs}`);
    try {
      const answer = await askAboutWindow(window);
      segments.push(...normaliseMotionPhases(answer.json.segments, window.startMs, window.endMs));
      const summary = summaryOf(answer);
      if (summary) summaries.push(`${spanText(window.startMs, window.endMs)}秒：${summary}`);
      raw[`window_${at + 1}`] = answer.raw;
    } catch (error) {
      mayAsk = noteFailure(error, window);
    }
  }

  if (mayAsk && withoutFrames.length > 0 && frames.length > 0) {
    checkCancelled(signal, stopText);
    try {
      const sparse = await askOnce(run, 'motion sparse', () => askAboutMotion(check, frames, whole));
      raw.sparse_motion_fallback = sparse.raw;
      for (const { startMs, endMs } of withoutFrames) {
        const seen = normaliseMotionPhases(sparse.json.segments, startMs, endMs);
        segments.push(
          ...seen.map(phase => ({
            ...phase,
            confidence: 'low' as const,
            motion_evidence: `${phase.motion_evidence}；补帧失败，仅有原采样证据，细节仍待核查`,
          })),
        );
      }
    } catch (error) {
      const isLocal = error instanceof FramesMissing || error instanceof PromptReverseError;
      if (!isLocal || isReverseError(error, 'TASK_CANCELLED') || stopsAllQuestions(error)) throw error;
      warnings.push(`原采样运镜后备校验未完成：${error.message}`);
    }
  }
  return {
    json: { segments, global_motion_summary: summaries.join('；'), warnings },
    raw: JSON.stringify(raw),
  };
}
