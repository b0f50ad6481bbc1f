import { inlineImageOf } from '@/common/inlineImage';
import { createLog } from '@/common/log';
import { maskSecrets } from '@/common/redact';
import { describeMediaForLog, extractImageUrlFromText } from '../../media/imageText';
import { findImageInResponse } from '../../tasks/imageResult';
import { firstText, pathsOf, valueAt } from '../../tasks/readFields';
import { TaskFailedError } from '../../tasks/taskFailedError';
import { type AnswerEnding, endingOf, isFiltered } from '../../text/ending';
import type { GatewayReply } from '../../transport/gateway';
import { replyTaskId } from './describeReply';

const log = createLog('GeminiImage');

/** The model may answer in words. */
export type GeminiImageAnswer = { imageUrl: string } | { textResponse: string };

export interface ReplyContext {
  model: string;
  debugRequestId?: string;
  debugResultId?: string;
}

const refusalTexts = {
  safety: '🚫 内容被安全过滤拦截\n\n提示词可能包含敏感内容\n建议：修改描述，避免敏感词汇',
  recitation: 'Content policy / copyright issue.\n\nSuggestion: use a more original prompt.',
};

/** The reason why there is no picture; nothing where the service doesn't tell. */
function refusalOf(ending: AnswerEnding): string | undefined {
  const { finishReason = '' } = ending;
  if (finishReason.endsWith('RECITATION')) return refusalTexts.recitation;
  if (isFiltered(ending)) return refusalTexts.safety;
  return /^(NO_IMAGE|IMAGE_OTHER|OTHER|MAX_TOKENS)$/.test(finishReason)
    ? '模型没有画出图片，请把画面描述得更具体后重试'
    : undefined;
}

/** The parts of an answer without the model's thoughts, and without the drafts among them. */
const partsOf = (candidate: GatewayReply): GatewayReply[] => {
  const parts = candidate?.content?.parts;
  return Array.isArray(parts) ? parts.filter(part => !part?.thought) : [];
};

const textsOf = (candidate: GatewayReply): string[] =>
  partsOf(candidate).flatMap(part => firstText(part, ['text']) ?? []);

function embeddedImage(part: unknown): string | undefined {
  const image = inlineImageOf(part);
  if (!image) return undefined;
  return image.data.startsWith('data:image/') ? image.data : `data:${image.mimeType};base64,${image.data}`;
}

interface FoundImage {
  url: string;
  source: 'candidate-part' | 'candidate-text';
}

/** The first image of the candidates; fails when one of them was refused before that. */
function findInCandidates(candidates: readonly GatewayReply[]): FoundImage | undefined {
  for (const candidate of candidates) {
    const ending = endingOf({ candidates: [candidate] });
    if (isFiltered(ending)) throw new TaskFailedError(refusalOf(ending));
    for (const part of partsOf(candidate)) {
      const embedded = embeddedImage(part);
      if (embedded) return { url: embedded, source: 'candidate-part' };
      const linked = extractImageUrlFromText(firstText(part, ['text']) ?? '');
      if (linked) return { url: linked, source: 'candidate-text' };
    }
  }
  return undefined;
}

const answerText = (text: string): GeminiImageAnswer => {
  const imageUrl = extractImageUrlFromText(text);
  return imageUrl ? { imageUrl } : { textResponse: text };
};

const imagePaths = [
  ...pathsOf(['', 'data'], ['image', 'imageUrl', 'url']),
  ...pathsOf(['output'], ['image', 'imageUrl']),
  'result.image',
  'images.0',
];

function asImage(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined;
  if (/^(data:image\/|https?:\/\/)/.test(value)) return value;
  const isBase64 = value.length > 100 && /^[A-Za-z0-9+/=]+$/.test(value.slice(0, 100));
  return isBase64 ? `data:image/png;base64,${value}` : undefined;
}

/** An image in the fields of relays that answer in a shape of their own. */
const findInFields = (reply: unknown) =>
  imagePaths.map(path => asImage(valueAt(reply, path))).find(image => image);

const textPaths = pathsOf(['', 'data', 'output'], ['text', 'message', 'content']);

/** Relays put the image in many places; without one, the answer is whatever the model said. */
export function parseGeminiImageResponse(reply: GatewayReply, context: ReplyContext): GeminiImageAnswer {
  const { model, debugRequestId: requestId, debugResultId: resultId } = context;
  const candidates: GatewayReply[] = Array.isArray(reply?.candidates) ? reply.candidates : [];

  function found(imageUrl: string, source: FoundImage['source'] | 'top-level', place: string) {
    const image = describeMediaForLog(imageUrl);
    log.info(`image extracted from ${place}`, { requestId, resultId, model, source, image });
    return { imageUrl };
  }

  const inCandidates = findInCandidates(candidates);
  if (inCandidates) {
    const { url, source } = inCandidates;
    return found(url, source, source === 'candidate-part' ? 'candidate part' : 'candidate text');
  }
  const finished = candidates.find(
    candidate => candidate?.finishReason === 'STOP' && textsOf(candidate).length > 0,
  );
  if (finished) return answerText(textsOf(finished).join(''));

  const topLevel = findImageInResponse(reply);
  if (topLevel) return found(topLevel, 'top-level', 'top-level response');
  const inFields = findInFields(reply);
  if (inFields) return { imageUrl: inFields };

  const id = replyTaskId(reply);
  if (id) log.warn('unexpected id extracted from response', { requestId, resultId, model, id });
  if (reply?.error) {
    const text = firstText(reply, ['error.message', 'error']) ?? JSON.stringify(reply.error);
    throw new TaskFailedError(`Gemini API error: ${maskSecrets(text)}`);
  }
  const said = [
    ...candidates.flatMap(textsOf),
    ...textPaths.map(path => valueAt(reply, path)).filter(text => typeof text === 'string'),
  ];
  const texts = new Set(said.map(text => text.trim()).filter(Boolean));
  if (texts.size > 0) return answerText([...texts].join('\n\n'));
  const refusal = refusalOf(endingOf(reply));
  if (refusal) throw new TaskFailedError(refusal);
  throw new Error('Gemini response format error: unable to extract result');
}
