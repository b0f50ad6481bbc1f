import type { GeminiImageRequest, GeminiImageResult } from '@/common/bridge/geminiImageApi';
import { sha256Hex } from '@/common/contentHash';
import { errorMessage } from '@/common/errors';
import { type InlineImage, inlineImageOf } from '@/common/inlineImage';
import { createLog } from '@/common/log';
import { extensionForMimeType } from '@/common/mediaTypes';
import { lowLevelErrorCode, provesNoDelivery } from '@/common/networkFaults';
import type { ChannelRegistry } from '../channels';
import { type ExchangeAnswer, exchange, networkFailureText } from '../http/exchange';
import { writeAssetFile } from '../storage/assetFiles';
import { checkedAddress, describeNetworkFailure, usableHeaders } from './genericProxy';

const log = createLog('ApiProxy');

const maxAnswerBytes = 256 * 1024 * 1024;
const maxAttempts = 3;
/** The node shows it until it is larger than that on screen: see `nodeThumbnailSide`. */
const previewBox = { width: 800, height: 800, fit: 'inside', withoutEnlargement: true } as const;
/** Large pictures take minutes. */
const timeoutMs = 30 * 60 * 1000;

type GeminiReply = { candidates?: ({ content?: { parts?: unknown } } | null)[] };

function post({ url, headers, body }: GeminiImageRequest): Promise<ExchangeAnswer> {
  return exchange(checkedAddress(url), {
    method: 'POST',
    headers: Object.fromEntries(usableHeaders(headers)),
    body,
    idleTimeout: { ms: timeoutMs, message: `请求超时（${timeoutMs / 1000}s）` },
    timeoutMs,
    maxBytes: maxAnswerBytes,
  });
}

/** Sends again only a request that surely never arrived: every other one may be charged already. */
async function postUntilDelivered(request: GeminiImageRequest, retryDelayMs: number) {
  for (let attempt = 1; ; attempt++) {
    try {
      return await post(request);
    } catch (failure) {
      const reason = networkFailureText(failure);
      const undelivered = provesNoDelivery(lowLevelErrorCode(reason) ?? '');
      const text = undelivered ? reason : errorMessage(failure, 'Gemini image request failed');
      const error = await describeNetworkFailure(request.url, text);
      log.warn(`Gemini image ${request.requestId} attempt=${attempt} undelivered=${undelivered}: ${error}`);
      if (!undelivered || attempt === maxAttempts) return { ok: false, error, undelivered } as const;
      await new Promise(resolve => setTimeout(resolve, retryDelayMs * attempt));
    }
  }
}

/** The first candidate's first part that carries one, as plain base64. */
export function extractInlineImage(reply: unknown): InlineImage | undefined {
  const candidates = (reply as GeminiReply | null)?.candidates;
  for (const candidate of Array.isArray(candidates) ? candidates : []) {
    const parts = candidate?.content?.parts;
    for (const part of Array.isArray(parts) ? parts : []) {
      // A draft comes before the picture itself.
      if (part?.thought) continue;
      const image = inlineImageOf(part);
      const data = image?.data.replace(/^data:[^,]*,?/, '');
      if (image && data) return { ...image, data };
    }
  }
  return undefined;
}

async function makePreview(bytes: Uint8Array): Promise<string | undefined> {
  try {
    // Loaded with the first picture: its library would slow down the start.
    const { default: sharp } = await import('sharp');
    const small = await sharp(bytes).resize(previewBox).jpeg({ quality: 70 }).toBuffer();
    return `data:image/jpeg;base64,${small.toString('base64')}`;
  } catch {
    return undefined;
  }
}

/** Posts a prepared image request and stores the image of its answer. Every failure is an answer. */
export async function runGeminiImageRequest(
  request: GeminiImageRequest,
  retryDelayMs = 1000,
): Promise<GeminiImageResult> {
  if (!request.rootPath?.trim()) {
    return { ok: false, error: '存储路径未设置,无法保存生成图片', undelivered: true };
  }
  const answer = await postUntilDelivered(request, retryDelayMs);
  if ('ok' in answer) return answer;
  const { statusCode, headers } = answer;
  const rawBody = answer.body.toString('utf8');
  if (statusCode < 200 || statusCode > 299) return { ok: false, statusCode, errorText: rawBody };
  let reply: unknown;
  try {
    reply = JSON.parse(rawBody || '{}');
  } catch {
    return {
      ok: false,
      statusCode,
      errorText: rawBody.slice(0, 500),
      error: 'Gemini response parse failed',
    };
  }
  const image = extractInlineImage(reply);
  if (!image) return { ok: true, kind: 'json', rawBody, headers };
  try {
    const { mimeType } = image;
    const bytes = Buffer.from(image.data, 'base64');
    const hash = await sha256Hex(bytes);
    const extension = extensionForMimeType(mimeType) ?? 'png';
    const { filePath } = await writeAssetFile(request.rootPath, bytes, hash, extension);
    const thumbnail = await makePreview(bytes);
    return {
      ok: true,
      kind: 'image',
      filePath,
      hash,
      size: bytes.length,
      mimeType,
      headers,
      ...(thumbnail && { thumbnail }),
    };
  } catch (error) {
    // The picture is paid for: the page keeps it until it can be stored.
    log.warn(`Gemini image ${request.requestId} not stored: ${errorMessage(error)}`);
    return { ok: true, kind: 'json', rawBody, headers };
  }
}

export function registerGeminiImageHandler(channels: ChannelRegistry): void {
  channels.handle('geminiImageGenerate', request => runGeminiImageRequest(request));
}
