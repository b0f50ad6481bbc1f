import { describeMediaForLog } from '../../media/imageText';
import { findImageInResponse } from '../../tasks/imageResult';
import { firstId, firstText, valueAt } from '../../tasks/readFields';

const listAt = (reply: unknown, path: string): unknown[] => {
  const list = valueAt(reply, path);
  return Array.isArray(list) ? list : [];
};

const keysOf = (value: unknown) => (typeof value === 'object' && value !== null ? Object.keys(value) : []);

/** The id of a task that an image reply names, though these models make none. */
export const replyTaskId = (reply: unknown) =>
  firstId(reply, ['id', 'data.id', 'taskId', 'task_id', 'data.task_id']);

function describePart(part: unknown, partIndex: number) {
  return {
    partIndex,
    keys: keysOf(part).slice(0, 8),
    hasText: firstText(part, ['text']) !== undefined,
    hasInlineData: firstText(part, ['inline_data.data', 'inlineData.data']) !== undefined,
    hasImageData: firstText(part, ['image.data', 'imageData.data']) !== undefined,
  };
}

/** A Gemini reply's shape for the log, without the picture that fills it. */
export function describeGeminiResponseForLog(reply: unknown) {
  const candidates = listAt(reply, 'candidates');
  return {
    topLevelKeys: keysOf(reply).slice(0, 16),
    candidateCount: candidates.length,
    finishReasons: candidates.flatMap(candidate => firstText(candidate, ['finishReason']) ?? []),
    partShapes: candidates.slice(0, 3).map((candidate, candidateIndex) => ({
      candidateIndex,
      parts: listAt(candidate, 'content.parts').slice(0, 8).map(describePart),
    })),
    extractedTaskId: replyTaskId(reply),
    extractedImage: describeMediaForLog(findImageInResponse(reply)),
  };
}
