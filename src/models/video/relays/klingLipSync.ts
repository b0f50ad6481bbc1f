/*
 * Talks to the gateway's lip-sync routes and answers result objects in place of thrown errors. A
 * caller finds the faces of a video, passes the session id and a chosen face on to create a task,
 * then polls that task's id until it ends. The two paid calls check their input first and send
 * through `submitPaid`, while queries go out directly. Requests share one path that picks the
 * address, logs the reply and unwraps its payload.
 */
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { readSetting, settingsKeys } from '@/common/settings';
import { productBase } from '../../contract/endpoints';
import type { LipSyncSettings } from '../../contract/generationParams';
import { firstId, firstText, parseJson, valueAt } from '../../tasks/readFields';
import { TaskFailedError } from '../../tasks/taskFailedError';
import { submitPaid } from '../../transport/deliveryOutcome';
import { extraHeadersFor } from '../../transport/extraHeaders';
import { jsonHeaders, type Payment } from '../../transport/gateway';
import { pause } from '../../transport/pause';
import { captureRequestId } from '../../transport/requestIds';
import { isSuccess, sendGatewayRequest, type TransportResponse } from '../../transport/sendRequest';
import { asClientResult } from '../clientResult';

/** The service knows for a day the faces that it has found. */
export const facesLastMs = 23 * 60 * 60_000;

const log = createLog('对口型');

const tasksPath = '/kling/v1/videos/advanced-lip-sync';

export interface LipSyncFace {
  face_id: string;
  /** The address of its picture. */
  face_image?: string;
}

/** Times are milliseconds. The sound is one of `audio_id` and `sound_file`. */
interface FaceChoice {
  face_id: string;
  audio_id?: string;
  sound_file?: string;
  sound_start_time: number;
  sound_end_time: number;
  sound_insert_time: number;
  sound_volume: number;
  original_audio_volume: number;
}

export const faceChoiceOf = (face_id: string, sound_file: string, settings: LipSyncSettings): FaceChoice => ({
  face_id,
  sound_file,
  sound_start_time: settings.soundStartTime,
  sound_end_time: settings.soundEndTime,
  sound_insert_time: settings.soundInsertTime,
  sound_volume: settings.soundVolume,
  original_audio_volume: settings.originalAudioVolume,
});

interface Call extends Payment {
  apiEndpoint?: string;
}

interface LipSyncOrder extends Call {
  session_id: string;
  face_choose: readonly FaceChoice[];
  external_task_id?: string;
  callback_url?: string;
}

/**
 * A null setting becomes undefined, which stands for no endpoint given.
 */
const getBaseUrl = () => productBase(readSetting(settingsKeys.tavrelEndpoint) ?? undefined);

/**
 * Tries the most telling source first: a message inside JSON, then the sign of an HTML page, then
 * the bare status. A 400 with `{"message":"余额不足"}` gives `API 错误: 余额不足`. JSON without a known
 * message falls back to the status text, or to the number if that text is empty.
 */
function describeRefusal({ status, statusText, text }: TransportResponse): string {
  const reply = parseJson(text);
  if (reply !== undefined) {
    return `API 错误: ${firstText(reply, ['message', 'error.message', 'error']) ?? (statusText || status)}`;
  }
  if (/<!DOCTYPE|<html/.test(text)) return `服务器错误 (${status}): API 返回了 HTML 页面而非 JSON`;
  return `HTTP ${status}: ${statusText}`;
}

/** Answers the payload. */
async function ask(
  { apiKey, apiEndpoint, debugResultId }: Omit<Call, 'order'>,
  path: string,
  body?: object,
): Promise<unknown> {
  // An endpoint given by the caller wins over the one in the settings.
  const url = (apiEndpoint ? productBase(apiEndpoint) : getBaseUrl()) + path;
  const response = await sendGatewayRequest({
    url,
    method: body ? 'POST' : 'GET',
    headers: { ...jsonHeaders(apiKey), ...extraHeadersFor(url) },
    body: body && JSON.stringify(body),
  });
  // The id is captured before the status is judged, so a refused call leaves its id too.
  captureRequestId(debugResultId, response.headers);
  log.info(path, response.status, response.text.slice(0, 500));
  if (!isSuccess(response))
    throw Object.assign(new Error(describeRefusal(response)), { status: response.status });
  // A successful status with a body that isn't JSON throws here, and the wrapper around the caller
  // turns that into a failed result.
  const reply: unknown = JSON.parse(response.text);
  // Only a missing or null `data` falls back to the whole reply. An empty `data: {}` is kept, and
  // `requireId` then reports the missing id.
  return valueAt(reply, 'data') ?? reply;
}

function requireId(payload: unknown, name: 'session_id' | 'task_id'): string {
  const id = firstId(payload, [name]);
  // A reply can have a successful status and still bring no id, so its own message is preferred as
  // the explanation.
  if (!id) throw new Error(`API 错误: ${firstText(payload, ['message']) ?? `未返回 ${name}`}`);
  return id;
}

/**
 * The keys double as the names in the message. An empty string counts as not given: `{ video_id:
 * 'v', video_url: '' }` passes, while two filled fields are refused as ambiguous.
 */
function requireOneOf(fields: Record<string, string | undefined>): void {
  const names = Object.keys(fields).join(' 和 ');
  const given = Object.values(fields).filter(Boolean).length;
  if (given !== 1) throw new Error(given === 0 ? `${names} 必须提供其中一个` : `${names} 不能同时提供`);
}

const asResult = <Value extends object>(work: () => Promise<Value>) =>
  asClientResult(work, error => log.warn(error));

/**
 * It is wrapped by itself, so a failed query comes back as `success: false` instead of throwing.
 * The polling loop depends on that to carry on.
 */
const queryLipSyncTask = (taskId: string, apiKey: string, apiEndpoint?: string) =>
  asResult(async () => {
    const task = await ask({ apiKey, apiEndpoint }, `${tasksPath}/${encodeURIComponent(taskId)}`);
    return {
      task_id: firstId(task, ['task_id']),
      task_status: firstText(task, ['task_status']),
      task_status_msg: firstText(task, ['task_status_msg']),
      task_result: valueAt(task, 'task_result'),
    };
  });

/** Kling's lip-sync on the product's gateway: first the faces of a video are found, then one speaks. Never throws. */
export const LipSyncClient = {
  identifyFace: ({ video_id, video_url, ...call }: Call & { video_id?: string; video_url?: string }) =>
    asResult(async () => {
      // This has to stay ahead of `submitPaid`, so that ambiguous input is refused before an order
      // is placed.
      requireOneOf({ video_id, video_url });
      // An empty `video_id` falls through to `video_url`, in line with how `requireOneOf` counts.
      const film = video_id ? { video_id } : { video_url };
      const found = await submitPaid(call.order, () => ask(call, '/kling/v1/videos/identify-face', film));
      const listed = valueAt(found, 'face_data');
      // Entries that aren't records or have no `face_id` are dropped. A missing list gives no
      // faces rather than an error, but the session id stays mandatory.
      const faces = (Array.isArray(listed) ? listed : []).filter(isRecord).flatMap((face): LipSyncFace[] => {
        const face_id = firstId(face, ['face_id']);
        return face_id === undefined
          ? []
          : [{ ...face, face_id, face_image: firstText(face, ['face_image']) }];
      });
      return { session_id: requireId(found, 'session_id'), faces };
    }),

  createLipSync: ({ session_id, face_choose, external_task_id, callback_url, ...call }: LipSyncOrder) =>
    asResult(async () => {
      if (!session_id) throw new Error('session_id 不能为空');
      if (face_choose.length === 0) throw new Error('face_choose 不能为空');
      // One bad choice refuses the whole order before anything is sent.
      for (const { audio_id, sound_file } of face_choose) requireOneOf({ audio_id, sound_file });
      const order = { session_id, face_choose, external_task_id, callback_url };
      const task = await submitPaid(call.order, () => ask(call, tasksPath, order));
      return { task_id: requireId(task, 'task_id'), task_status: firstText(task, ['task_status']) };
    }),

  queryLipSyncTask,

  /** `apiEndpoint` is where the task was created. A query that fails doesn't end the wait. */
  pollLipSyncResult: (
    taskId: string,
    apiKey: string,
    { maxAttempts = 60, interval = 2000, apiEndpoint = getBaseUrl() } = {},
  ) =>
    asResult(async () => {
      // With the defaults, 60 queries and 59 pauses of 2 seconds wait about 118 seconds, plus the
      // time of the requests.
      for (let attempt = 1; attempt <= maxAttempts; attempt++) {
        log.info(`轮询 ${attempt}/${maxAttempts}`);
        const task = await queryLipSyncTask(taskId, apiKey, apiEndpoint);
        // Only a failure that the service reports becomes a `TaskFailedError`. A failed query or
        // another status matches neither branch and leads to the next attempt.
        if (task.success && task.task_status === 'failed')
          throw new TaskFailedError(task.task_status_msg ?? '任务失败');
        if (task.success && task.task_status === 'succeed') {
          // A finished task without an address ends the wait at once, since its status is already
          // final.
          const videoUrl = firstText(task.task_result, ['videos.0.url']);
          if (!videoUrl) throw new Error('任务完成但未返回视频URL');
          return { videoUrl, videoId: firstId(task.task_result, ['videos.0.id']) };
        }
        // The last attempt isn't followed by a pause, as no query would come after it.
        if (attempt < maxAttempts) await pause(interval);
      }
      // The message names the task, which may still finish later and can be looked up by this id.
      throw new Error(`任务处理超时，请稍后查看任务结果（任务ID: ${taskId}）`);
    }),
};
