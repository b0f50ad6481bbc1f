/*
 * Orders images from the Midjourney routes of the product's gateway and waits for them. A new
 * image and a pressed button go the same way: build the body, `submit` it as a paid request, read
 * a task id from the reply, then let `awaitOrder` run `pollTask` until `readTask` finds an end.
 * References are embedded before the order is sent. `callApiWithButtons` returns the task id and
 * the buttons with the image, because `callAction` needs both for the next step.
 */
import { errorMessage } from '@/common/errors';
import { installationAddresses } from '@/common/installation';
import { createLog } from '@/common/log';
import { maskSecrets } from '@/common/redact';
import { readSetting, settingsKeys } from '@/common/settings';
import { productBase } from '../contract/endpoints';
import type { GenerationParams, MidjourneyResult, ModelRequest } from '../contract/generationParams';
import { ratioOf } from '../contract/requestFields';
import { referenceImagesOf } from '../image/imageRequest';
import { readMjTaskId } from '../image/midjourney/mjImagine';
import { shrinkImages } from '../image/shrinkImages';
import { runMediaJob } from '../media/runMediaJob';
import { awaitOrder } from '../tasks/awaitOrder';
import { firstId, firstText, parseJson, valueAt } from '../tasks/readFields';
import { pollUntilDone } from '../tasks/schedule';
import { TaskFailedError } from '../tasks/taskFailedError';
import { isFailureWord, isSuccessWord } from '../tasks/taskWords';
import { submitPaid } from '../transport/deliveryOutcome';
import { invalidKeyMessage, missingKeyText, statusOf } from '../transport/errors';
import { withoutOutcomeMark } from '../transport/failure';
import type { GatewayReply } from '../transport/gateway';
import { isSuccess, sendFromPage } from '../transport/sendRequest';
import { wrapError } from '../transport/wrapError';
import { BaseProvider } from './baseProvider';

const log = createLog('Midjourney');

const maxReferences = 5;
/**
 * Measured on the binary image: 3145728 bytes become 4194304 characters as base64.
 */
const maxReferenceBytes = 3 * 1024 * 1024;

type Paying = Pick<GenerationParams, 'apiKey' | 'apiEndpoint' | 'order' | 'debugResultId'>;

export interface MidjourneyTaskResult extends Pick<MidjourneyResult, 'taskId'> {
  url: string;
  /** The next steps that the upstream offers for the image. */
  buttons?: unknown[];
}

/** A button of a finished task. */
export interface MidjourneyAction extends Paying {
  taskId: string;
  customId: string;
}

/**
 * Flags go after the prompt, style first, and a missing one leaves no gap: `midjourney-v6-raw`
 * with `1:1` gives `猫 --style raw --ar 1:1`, while the ratio `auto` adds nothing.
 */
function promptWithFlags({ model, prompt, aspectRatio }: ModelRequest): string {
  const ratio = ratioOf(aspectRatio);
  const flags = [model === 'midjourney-v6-raw' && '--style raw', ratio && `--ar ${ratio}`];
  return [prompt, ...flags.filter(Boolean)].join(' ');
}

/** A reference that can't travel ends the run before it is ordered: made without it, the image would be paid too. */
async function embed(image: Blob | undefined, name: string): Promise<string> {
  if (!image) throw new Error(`${name}读取失败，请重新添加后再试`);
  const picture = await runMediaJob('picture', image);
  // The size is checked again after this step, because shrinking can leave an image above the
  // limit. An empty answer keeps the picture as it was.
  const [fitted = picture] = await shrinkImages([picture], maxReferenceBytes);
  if (fitted.size > maxReferenceBytes) throw new Error(`${name}超过 3 MB，请压缩后再试`);
  // A blob without a type is taken for a PNG, so that the data URL names an image type.
  return runMediaJob('dataUrl', fitted.type ? fitted : new Blob([fitted], { type: 'image/png' }));
}

function readButtons(reply: GatewayReply): unknown[] | undefined {
  // A top-level `buttons` that is no array gives way to `data.buttons`; without an array in either
  // place the result has no buttons.
  return [valueAt(reply, 'buttons'), valueAt(reply, 'data.buttons')].find(list => Array.isArray(list));
}

/** The finished task; nothing while it runs. */
function readTask(reply: GatewayReply, taskId: string): MidjourneyTaskResult | undefined {
  const status = firstText(reply, ['status', 'data.status']);
  if (isFailureWord(status)) {
    const message =
      firstText(reply, ['description', 'data.description', 'message', 'failReason']) ?? '生成失败';
    log.warn(`任务失败: ${status}, ${message}`);
    throw new TaskFailedError(`生成失败: ${message}`);
  }
  if (!isSuccessWord(status)) return undefined;
  const url = firstText(reply, ['imageUrl', 'data.imageUrl', 'url']);
  if (!url) throw new Error('任务成功但未返回图片URL');
  return { url, buttons: readButtons(reply), taskId };
}

/** Describes a failed action with its possible reason: the upstream forgets a task after a day. */
function describeActionFailure(error: unknown): string {
  const message = withoutOutcomeMark(errorMessage(error));
  // A message that names HTTP goes out unchanged, without the prefix and the hint below.
  if (message.includes('HTTP')) return message;
  const isExpired = statusOf(error) === 400 || /upstream_error|400/.test(message);
  const hint = isExpired ? '\n\n提示：请检查账号余额，或原始任务是否已过期（超过 24 小时）。' : '';
  return `Midjourney Action 失败: ${message}${hint}`;
}

/** Midjourney on the product's gateway: an image with buttons, and what the buttons do. */
export class MidjourneyProvider extends BaseProvider {
  constructor() {
    const baseUrl = installationAddresses().productGateway;
    super({ providerId: 'midjourney', name: 'Midjourney', baseUrl });
  }

  /** The request's own, else the one in the user's settings. */
  getBaseUrl(apiEndpoint?: string): string {
    // `||` makes an empty endpoint count as absent, so the setting decides then too.
    return productBase(apiEndpoint || (readSetting(settingsKeys.tavrelEndpoint) ?? ''));
  }

  async callApi(request: ModelRequest): Promise<string> {
    return (await this.callApiWithButtons(request)).url;
  }

  async callApiWithButtons(request: ModelRequest): Promise<MidjourneyTaskResult> {
    const { apiKey } = request;
    if (!apiKey) throw new Error(missingKeyText);
    const base = this.getBaseUrl(request.apiEndpoint);
    const body = {
      botType: request.model.includes('niji') ? 'NIJI_JOURNEY' : 'MID_JOURNEY',
      prompt: promptWithFlags(request),
      base64Array: await this.embedReferences(referenceImagesOf(request)),
    };
    // A reply that `httpClient` can't parse arrives here as a parse error whose message names
    // JSON; that word tells it from a refused or failed request.
    const reply = await this.submit(`${base}/mj/submit/imagine`, request, body).catch(error => {
      throw errorMessage(error).includes('JSON') ? wrapError(error, 'API 响应格式错误') : error;
    });
    const known = firstId(reply, ['data.result', 'result', 'taskId']);
    const taskId = known ?? readMjTaskId(reply);
    return awaitOrder(request, taskId, 'midjourney', () => this.pollTask(taskId, apiKey, base));
  }

  /** Presses a button of a finished task; answers the new image. */
  async callAction({ taskId, customId, ...request }: MidjourneyAction): Promise<string> {
    const { apiKey } = request;
    if (!apiKey) throw new Error(missingKeyText);
    const base = this.getBaseUrl(request.apiEndpoint);
    try {
      const body = { chooseSameChannel: false, customId, taskId };
      const reply = await this.submit(`${base}/mj/submit/action`, request, body);
      const nextTaskId = firstId(reply, ['result']);
      if (nextTaskId) {
        const wait = () => this.pollTask(nextTaskId, apiKey, base);
        // An action carries no model, so the order is described with a fixed one in place of the
        // request.
        return (await awaitOrder({ model: 'midjourney' }, nextTaskId, 'midjourney', wait)).url;
      }
      const said = firstText(reply, ['description']) ?? `API Request Failed: ${JSON.stringify(reply)}`;
      // Thrown inside the `try`, so this text also gets the prefix and hint of
      // `describeActionFailure`. Secrets are masked because `said` may quote the whole reply.
      throw new Error(maskSecrets(said));
    } catch (error) {
      throw wrapError(error, describeActionFailure(error));
    }
  }

  /** Network faults of a single question don't end the wait. */
  pollTask(taskId: string, apiKey: string, baseUrl: string): Promise<MidjourneyTaskResult> {
    const url = `${baseUrl}/mj/task/${encodeURIComponent(taskId)}/fetch`;
    const question = { url, method: 'GET', headers: { Authorization: `Bearer ${apiKey}` } };
    return pollUntilDone({
      kind: 'image',
      async ask() {
        const response = await sendFromPage({ ...question, timeoutMs: 60_000, stage: 'poll' }).catch(
          () => {},
        );
        // A refused key throws, while any other unsuccessful reply counts as a task still running
        // and is asked about again.
        if (response?.status === 401 || response?.status === 403) throw new Error(invalidKeyMessage);
        const reply = response && isSuccess(response) ? parseJson(response.text) : undefined;
        return reply ? readTask(reply, taskId) : undefined;
      },
    });
  }

  private submit(url: string, request: Paying, body: object): Promise<GatewayReply> {
    const wholeBody = { ...body, notifyHook: '', state: '' };
    // Only the post is wrapped as paid; the questions about the task go through `sendFromPage`
    // directly.
    return submitPaid(request.order, () =>
      this.httpClient(url, request.apiKey, wholeBody, request.debugResultId),
    );
  }

  /**
   * References past the fifth are dropped without being loaded. The others load side by side but
   * keep their order, and one failure rejects the whole call. Numbers in the messages start at 1.
   */
  private embedReferences(urls: readonly string[]): Promise<string[]> {
    const embedded = urls
      .slice(0, maxReferences)
      .map(async (url, index) => embed(await this.imageToBlob(url), `第 ${index + 1} 张参考图`));
    return Promise.all(embedded);
  }
}
