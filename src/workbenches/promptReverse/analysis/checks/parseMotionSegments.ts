import { isRecord } from '@/common/isRecord';
import { PromptReverseError } from '../../asking/reverseError';
import { normaliseMotionPhases } from '../../model/motionPhases';
import { confirmedSpan } from '../../model/values';
import type { Fields, Interval, MotionPhase } from '../../records';

const invalid = (message: string) => new PromptReverseError('AI_RESPONSE_INVALID', message);

/** The movement that a model saw in a window, in the film's own time. */
export function parseMotionSegments({ segments }: Fields, { startMs, endMs }: Interval): MotionPhase[] {
  if (!Array.isArray(segments) || segments.length === 0) throw invalid('运镜校验没有返回有效阶段。');
  const timed = segments.map((segment: unknown) => {
    if (!isRecord(segment)) throw invalid('运镜阶段格式不完整。');
    const span = confirmedSpan(segment);
    if (!span) throw invalid('运镜阶段时间无效，不能作为已确认结果。');
    return { ...segment, start_ms: span[0], end_ms: span[1] };
  });
  const first = Math.min(...timed.map(({ start_ms }) => start_ms));
  const last = Math.max(...timed.map(({ end_ms }) => end_ms));
  const isRelative = startMs > 0 && first >= 0 && last <= endMs - startMs && (first === 0 || last <= startMs);
  const offset = isRelative ? startMs : 0;
  const placed = timed.map(segment => ({
    ...segment,
    start_ms: segment.start_ms + offset,
    end_ms: segment.end_ms + offset,
  }));
  const phases = normaliseMotionPhases(placed, startMs, endMs);
  if (phases.length === 0) throw invalid('运镜阶段不在本次观察时间范围内。');
  return phases;
}
