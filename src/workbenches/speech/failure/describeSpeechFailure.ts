import { errorMessage } from '@/common/errors';
import { humanizeErrorText } from '@/models/errors/errorText';
import { withWayToGoOn } from '@/models/tasks/schedule';
import type { SpeechFailure, SpeechFailureContext } from './records';

const fallbacks = {
  generate: '语音生成失败，请稍后重试',
  preview: '试听失败，请稍后重试',
  clone: '声音复刻失败，请稍后重试',
  design: '音色设计失败，请稍后重试',
  list: '音色列表加载失败，请稍后重试',
  delete: '音色删除失败，请稍后重试',
  polish: '润色失败，请稍后重试',
};

export type SpeechFailureFamily = keyof typeof fallbacks;

/** The words in which the user reads a failure. */
export function speechErrorText(error: unknown, family: SpeechFailureFamily): string {
  const text = errorMessage(error) && humanizeErrorText(error);
  return withWayToGoOn(text, '点「重试」继续等') || fallbacks[family];
}

export function describeSpeechFailure(
  error: unknown,
  family: SpeechFailureFamily,
  context?: SpeechFailureContext,
): SpeechFailure {
  return {
    title: speechErrorText(error, family),
    raw: errorMessage(error, fallbacks[family]),
    ...(context && { context }),
  };
}
