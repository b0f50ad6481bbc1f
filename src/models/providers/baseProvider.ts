/*
 * Holds the steps that providers share: posting JSON or a form, asking about a draw task until it
 * ends, reading its address or failure text, and turning images into base64. A poll goes from
 * `pollResult` through `fetchResult` to `httpClient`, and the reply then passes through the
 * extract methods. A subclass may replace one step and keep the others, because the steps call
 * each other through `this`. The balance goes to the settings, not to the instance.
 */
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { quotaPerUnit } from '@/common/quota';
import { settingsKeys, writeSetting } from '@/common/settings';
import type { ProviderId } from '../contract/modelConfig';
import { loadMediaBlob } from '../media/loadMedia';
import { firstText, valueAt } from '../tasks/readFields';
import { pollUntilDone } from '../tasks/schedule';
import { TaskFailedError } from '../tasks/taskFailedError';
import { endsPoll } from '../tasks/taskQuery';
import { buildHttpError } from '../transport/errors';
import { type GatewayReply, jsonHeaders } from '../transport/gateway';
import { pause } from '../transport/pause';
import { captureRequestId } from '../transport/requestIds';
import { isSuccess, sendFromPage } from '../transport/sendRequest';

const noMediaText = '任务显示成功，但未在响应中找到媒体链接。';

/** Words in a failure's text, with the text for the user. The first entry that fits counts. */
const knownFailures: readonly [key: string, text: string][] = [
  ['output_moderation', '❌ 内容审核未通过\n\n您的内容可能包含敏感信息'],
  ['is_output_rejection', '❌ 内容审核未通过'],
  ['input_moderation', '❌ 提示词审核未通过'],
  ['nsfw', '❌ 内容审核未通过'],
  ['timeout', '⏱️ 请求超时'],
  ['rate_limit_exceeded', '🚀 请求过于频繁'],
  ['quota_exceeded', '💰 配额已用完'],
  ['invalid_api_key', '🔑 API 密钥无效'],
  ['insufficient_credits', '💰 余额不足'],
];

export interface ProviderIdentity {
  providerId: ProviderId;
  /** The provider's name for the user. */
  name: string;
  baseUrl: string;
}

/** The common part of all providers. Instances serve the whole page and keep nothing of a single call. */
export class BaseProvider implements ProviderIdentity {
  readonly providerId: ProviderId;
  readonly name: string;
  readonly baseUrl: string;

  constructor({ providerId, name, baseUrl }: ProviderIdentity) {
    this.providerId = providerId;
    this.name = name;
    this.baseUrl = baseUrl;
  }

  /** Polls an image task of the draw path. Network faults of a single question don't end the wait. */
  pollResult(taskId: string, key: string, baseUrl = this.baseUrl): Promise<string> {
    return pollUntilDone({
      kind: 'image',
      attempts: 600,
      interval: 3000,
      ask: async () => {
        // A swallowed fault leaves `reply` undefined, which reads as an empty status below, so the
        // question is put again. Faults that `endsPoll` recognises, and errors whose text names an
        // API error code, are thrown on.
        const reply = await this.fetchResult(taskId, key, baseUrl).catch(error => {
          if (endsPoll(error) || error.message.includes('API Error Code')) throw error;
        });
        const status = firstText(reply, ['status']) ?? '';
        if (['failure', 'failed', 'fail', 'error'].includes(status)) {
          throw new TaskFailedError(`生成失败: ${this.extractErrorMessage(reply)}`);
        }
        if (status !== 'succeeded' && status !== 'success') return undefined;
        // Saved before the address is read, so that the balance is kept even if the reply names no
        // media and the next step throws.
        this.saveCreditsInfo(reply);
        return this.extractResultUrl(reply);
      },
    });
  }

  /** Posts from the page itself. What costs money is wrapped in `submitPaid` by the caller. */
  async httpClient(url: string, key: string, body: object, resultId?: string): Promise<GatewayReply> {
    // A form goes out without a Content-Type: the browser writes that header itself, with the
    // boundary that separates the parts.
    const isForm = body instanceof FormData;
    const { Authorization = '', 'Content-Type': contentType = '' } = jsonHeaders(key);
    const response = await sendFromPage({
      url,
      method: 'POST',
      headers: { Authorization, ...(!isForm && { 'Content-Type': contentType }) },
      body: isForm ? body : JSON.stringify(body),
    });
    const { status, statusText, text, headers } = response;
    // Comes before the success check, so that the headers of a refused request are captured too.
    captureRequestId(resultId, headers);
    if (!isSuccess(response)) throw buildHttpError('POST', url, status, statusText, text);
    return JSON.parse(text);
  }

  fetchResult(taskId: string, key: string, baseUrl: string): Promise<GatewayReply> {
    return this.httpClient(`${baseUrl}/v1/draw/result`, key, { id: taskId, task_id: taskId });
  }

  extractResultUrl(reply: unknown): string {
    const url = firstText(reply, ['results.0.url', 'url', 'data.url']);
    if (!url) throw new Error(noMediaText);
    return url;
  }

  /**
   * Only the text is lowered, so the keys of `knownFailures` must be in lower case. `Error: NSFW
   * content` gives the text of the `nsfw` entry; a text that no key fits is shown unchanged.
   */
  extractErrorMessage(reply: unknown): string {
    const text = firstText(reply, ['error.message', 'fail_reason', 'failure_reason']) ?? '生成失败';
    const lower = text.toLowerCase();
    return knownFailures.find(([key]) => lower.includes(key))?.[1] ?? text;
  }

  /** The product's gateway tells the balance with a finished task. */
  saveCreditsInfo(reply: unknown): void {
    // The Midjourney and Parlo providers carry other ids, so they write no balance.
    if (this.providerId !== 'tavrel') return;
    const quota = valueAt(reply, 'quota');
    const credits = valueAt(reply, 'credits') ?? quota;
    const now = String(Date.now());
    // A numeric quota wins, 0 included, and is converted: twice `quotaPerUnit` is stored as "2".
    // Otherwise `credits`, or a quota that isn't a number, is stored as it stands.
    if (typeof quota === 'number') {
      writeSetting(settingsKeys.balance, String(quota / quotaPerUnit));
      writeSetting(settingsKeys.balanceTime, now);
    } else if (credits !== undefined && credits !== null) {
      writeSetting(settingsKeys.credits, String(credits));
      writeSetting(settingsKeys.creditsTime, now);
    }
  }

  delay(ms: number): Promise<void> {
    return pause(ms);
  }

  normalizeModelName(name: string | undefined): string {
    return name ?? '';
  }

  imageToBlob(url: string): Promise<Blob | undefined> {
    return loadMediaBlob(url);
  }

  async imageToBase64(url: string): Promise<string> {
    const blob = await this.imageToBlob(url);
    if (!blob) throw new Error('无法加载图片');
    const dataUrl = await blobToDataUrl(blob);
    // `data:image/png;base64,QUJD` gives `QUJD`. Without a comma `indexOf` gives -1, and the whole
    // text is kept.
    return dataUrl.slice(dataUrl.indexOf(',') + 1);
  }
}
