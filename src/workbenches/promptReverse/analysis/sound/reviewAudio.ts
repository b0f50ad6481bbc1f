import { isRecord } from '@/common/isRecord';
import { isReverseError, PromptReverseError } from '../../asking/reverseError';
import { numberOr, textOf, textsIn } from '../../model/values';
import type { AudioReview, Fields, SoundEvent, VoiceSegment } from '../../records';
import { stopsAllQuestions } from '../checks/stopping';
import { askModel, askOnce, type FilmRun } from '../filmRun';
import type { FilmSound } from './transcribeForReverse';
import { isKnownRole, isKnownType, normalizeVoiceSegments } from './voiceSegments';

const passes = 2;
const unreadableText = '音频核查响应格式无效';

/** How far a film's sound may run past its last picture. */
const overrunMs = 1000;

/** Shortens entries that end with the sound to the film's end. */
const cutToFilm = (entries: readonly unknown[], durationMs: number): unknown[] =>
  entries.map(entry => {
    const end = isRecord(entry) ? numberOr(entry.end_ms, 0) : 0;
    const runsOn = end > durationMs && end <= durationMs + overrunMs;
    return isRecord(entry) && runsOn ? { ...entry, end_ms: durationMs } : entry;
  });

const describedFields = ['speaker', 'tone', 'speech_rate', 'evidence'];

/** Lists the missing and contradictory fields of the segments that a model heard. */
function segmentProblems(given: readonly unknown[], durationMs: number): string[] {
  return given.flatMap(segment => {
    if (!isRecord(segment)) return ['部分语段时间或文本无效，请核查'];
    const { start_ms, end_ms, text, type, source_role } = segment;
    const [start, end] = [numberOr(start_ms, Number.NaN), numberOr(end_ms, Number.NaN)];
    const isTimed = start >= 0 && start < end && end <= durationMs;
    const isWhole = textOf(text) !== '' && isTimed && isKnownType(type) && isKnownRole(source_role);
    const isDescribed = describedFields.every(field => textOf(segment[field]) !== '');
    return [
      ...(isWhole ? [] : ['部分语段时间、文本或类型无效，请核查']),
      ...(isDescribed ? [] : ['部分语段的说话者、音色、语速或类型证据缺失']),
    ];
  });
}

function readEvent(event: unknown, durationMs: number): SoundEvent | string {
  if (!isRecord(event)) return '部分环境声/音效时间无效';
  const [start, end] = [event.start_ms, event.end_ms].map(time => Math.trunc(numberOr(time, Number.NaN)));
  if (start === undefined || end === undefined || Number.isNaN(start + end)) return '部分环境声/音效时间无效';
  const [kind, description] = [textOf(event.kind), textOf(event.description)];
  const isKnown = kind === 'environment' || kind === 'effect';
  const isUsable = start >= 0 && start < end && end <= durationMs && description !== '' && isKnown;
  return isUsable ? { kind, start_ms: start, end_ms: end, description } : '部分环境声/音效区间或描述无效';
}

const isUnattributed = ({ type, source_role }: VoiceSegment) =>
  type === 'unknown' || (type === 'singing' && source_role === 'unknown');

/** Reads a model's answer as a review. It counts as verified only if it is complete and free of contradictions. */
export function readReview(
  answer: Fields,
  { durationMs, expectsSpeech, model }: { durationMs: number; expectsSpeech: boolean; model: string },
): AudioReview {
  const { sound_events, speech_status: speech } = answer;
  if (!Array.isArray(answer.segments)) throw new PromptReverseError('AI_RESPONSE_INVALID', unreadableText);
  const given = cutToFilm(answer.segments, durationMs);
  const segments = normalizeVoiceSegments(given, durationMs);
  const sounds = cutToFilm(Array.isArray(sound_events) ? sound_events : [], durationMs);
  const events = sounds.map(event => readEvent(event, durationMs));
  const style = textOf(answer.audio_style);
  const isAbsent = speech === 'absent';
  const isDecided = isAbsent || speech === 'present';
  const isSoundless = !Array.isArray(sound_events) || style === '';
  const problems = [
    ...(answer.uncertainties === undefined ? ['未返回核查完整性说明'] : textsIn(answer.uncertainties)),
    ...segmentProblems(given, durationMs),
    ...(segments.some(isUnattributed) ? ['部分人声的说话/演唱类型或前景/背景归属尚未确认'] : []),
    ...events.filter(event => typeof event === 'string'),
    ...(isAbsent && segments.length > 0 ? ['无人声结论与语音时间线冲突'] : []),
    ...(segments.length === 0 && expectsSpeech ? ['无人声结论与转写候选冲突，需要复听确认'] : []),
    ...(isSoundless ? ['环境声、音效或音频风格核查未完成'] : []),
  ];
  const isMissingSpeech = speech === 'present' && segments.length === 0;
  const isVerified =
    answer.coverage_complete === true && problems.length === 0 && isDecided && !isMissingSpeech;
  return {
    status: isVerified ? 'verified' : 'partial',
    segments,
    speech_status: isAbsent ? 'absent' : speech === 'present' ? 'present' : 'uncertain',
    sound_events: events.filter(event => typeof event !== 'string'),
    audio_style: style || '未能确认音频风格',
    warnings: [...new Set(problems)],
    model,
  };
}

export const failedReview = (warnings: string[], segments: VoiceSegment[] = []): AudioReview => ({
  status: 'failed',
  segments,
  speech_status: 'uncertain',
  sound_events: [],
  audio_style: '音频风格未核查',
  warnings,
});

/** Has a model compare the transcription with the sound itself, and asks again about points that it left open. */
export async function reviewAudio(
  run: FilmRun,
  sound: FilmSound,
  candidates: readonly VoiceSegment[],
): Promise<AudioReview> {
  const { cfg, probe } = run;
  const { videoPrompts: texts, tuning } = cfg;
  const { durationMs } = probe;
  const model = cfg.models.audio;
  const listed = JSON.stringify(candidates);
  let user = `${texts.voicePolicy}${texts.audioReviewReturnSpec}\n音轨总长 ${durationMs}ms。候选仅供核对：${listed}`;
  let review: AudioReview | undefined;
  const failures: string[] = [];
  for (let pass = 1; pass <= passes; pass++) {
    const expectsSpeech = pass === 1 && candidates.length > 0;
    const read = (answer: Fields) => readReview(answer, { durationMs, expectsSpeech, model });
    try {
      const { json } = await askOnce(run, `sound review ${pass}`, () =>
        askModel(run, {
          model,
          system: texts.audioReviewSystem,
          user,
          audio: sound.dataUrl,
          temperature: tuning.temperature.aux,
          timeoutMs: tuning.timeoutMs.aux,
          check: read,
        }),
      );
      review = read(json);
      if (review.status === 'verified') return review;
      user += texts.audioReviewRepairSuffix + JSON.stringify(review);
    } catch (error) {
      if (isReverseError(error, 'TASK_CANCELLED') || stopsAllQuestions(error)) throw error;
      failures.push(error instanceof PromptReverseError ? error.message : unreadableText);
      if (!review) break;
    }
  }
  if (review) return { ...review, warnings: [...review.warnings, ...failures] };
  const unsure = candidates.map(segment => ({ ...segment, type: 'unknown', source_role: 'unknown' }));
  return {
    ...failedReview(
      ['实音核查失败，候选语音可能漏句或把歌词当成说话，请重新分析或人工校对。', ...failures],
      normalizeVoiceSegments(unsure, durationMs),
    ),
    model,
  };
}
