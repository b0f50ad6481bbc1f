/*
 * Reads state, media address, progress, failure reason and ids out of replies whose shape differs
 * from gateway to gateway. Nearly all of it rests on ordered path lists: the first path with a
 * usable value wins, so moving an entry changes the result for replies that fill several places.
 * The readers keep no state and answer undefined, or a fallback text, when nothing fits. On top of
 * them stand two judgements: whether a reported failure is final, and whether an id is enough to
 * build the video's address.
 */
import { extractImageUrlFromText } from '../media/imageText';
import { firstBoolean, firstId, firstNumber, firstPercentage, firstText, pathsOf } from './readFields';
import { isFailureWord } from './taskWords';

/** Readers for the replies of relayed video tasks. Each looks in a fixed order of preference. */

const shortStateNames = ['status', 'task_status', 'state', 'status_name'];
const stateNames = [...shortStateNames, 'taskState', 'taskStatus'];

/**
 * The overall state comes before that of a step: the `detail` places are read only if the reply,
 * `output` and `data` name none. `output` goes before `data`.
 */
const statusPaths = [
  ...pathsOf(['', 'output', 'data'], stateNames),
  ...pathsOf(['data.detail', 'detail'], shortStateNames),
];

export function readTaskStatus(reply: unknown): string | undefined {
  return firstText(reply, statusPaths);
}

const detailStatusPaths = [
  ...pathsOf(['detail', 'data.detail'], shortStateNames),
  ...pathsOf(['output.detail'], ['status', 'task_status']),
];

/** The state of the step that the upstream is at. */
export function readTaskDetailStatus(reply: unknown): string | undefined {
  return firstText(reply, detailStatusPaths);
}

const detailMediaNames = ['video_url', 'upsample_video_url', 'content', 'download_url'];
const resultMediaNames = ['video_url', 'url', 'content', 'download_url', 'videos.0.url'];

/**
 * Starts with the places nearest the top and goes on to nested results. `content` may hold prose
 * or Markdown instead of a bare address, which `readTaskMediaUrl` allows for.
 */
const mediaPaths = [
  ...pathsOf(['', 'output'], ['video_url', 'url']),
  ...pathsOf(['data'], ['url', 'video_url', 'content']),
  ...pathsOf(['data.detail'], detailMediaNames),
  ...pathsOf(['data.result'], resultMediaNames),
  'data.output.video_url',
  ...pathsOf(['detail'], detailMediaNames),
  ...pathsOf(['detail.result'], resultMediaNames),
  ...pathsOf(['task_result', 'data.task_result'], ['videos.0.url']),
  ...pathsOf(['file', 'data.file'], ['download_url']),
];

export function readTaskMediaUrl(reply: unknown): string | undefined {
  const text = firstText(reply, mediaPaths);
  return text && (extractImageUrlFromText(text) ?? text);
}

const progressPaths = [
  ...pathsOf([''], ['progress', 'percent', 'task_progress', 'progress_percent', 'pending_info.progress_pct']),
  ...pathsOf(['data', 'output', 'detail'], ['progress', 'percent', 'task_progress']),
  ...pathsOf(['detail', 'data.detail'], ['pending_info.progress_pct']),
];

export function readTaskProgress(reply: unknown): number | undefined {
  return firstPercentage(reply, progressPaths);
}

const failurePaths = [
  ...pathsOf([''], ['task_status_msg', 'error_msg', 'message']),
  ...pathsOf(['output'], ['task_status_msg', 'message']),
  ...pathsOf(['data'], ['error_msg', 'message', 'fail_reason', 'task_status_msg']),
  ...pathsOf(['detail'], ['error_message', 'task_status_msg', 'failure_reason', 'video_generation_error']),
  'error.message',
  ...pathsOf(['data.error'], ['message', 'code']),
  'error.code',
];

/**
 * Callers that must tell "no reason given" from a real one pass an empty fallback, as
 * `isUpstreamStillRetrying` does.
 */
export function readTaskFailure(reply: unknown, fallback = '生成失败'): string {
  return firstText(reply, failurePaths) ?? fallback;
}

/**
 * A `task_id` at any of the three places goes before a plain `id`, which may belong to the
 * request: `{ id: 'request', data: { task_id: 'task' } }` gives "task". Last comes `data` itself,
 * for replies that put the bare id there.
 */
const taskIdPaths = [
  ...pathsOf(['', 'data', 'output'], ['task_id', 'taskId']),
  ...pathsOf(['', 'data', 'output'], ['id']),
  'data',
];

/** The id of the task that a submission started; a route that names it elsewhere gives its own paths. */
export function extractVideoTaskId(
  reply: unknown,
  paths: readonly string[] = taskIdPaths,
): string | undefined {
  return firstId(reply, paths);
}

const retryPlaces = ['', 'data', 'detail', 'data.detail'];

/** A failure that the upstream means to try again by itself. */
export function isUpstreamStillRetrying(reply: unknown, status: string | undefined): boolean {
  const detail = readTaskDetailStatus(reply);
  // A step that is named and hasn't failed outweighs the overall state.
  if (detail !== undefined && !isFailureWord(detail)) return true;
  // The first boolean decides: a `running: false` at the top hides a true one under `data`.
  if (firstBoolean(reply, pathsOf(retryPlaces, ['running']))) return true;
  const retries = firstNumber(reply, pathsOf(retryPlaces, ['retry_count']));
  const allowed = firstNumber(reply, pathsOf(retryPlaces, ['max_retries']));
  // Both numbers must be present. With 1 of 3 retries used the task goes on; with 3 of 3 this
  // check no longer holds it open.
  if (retries !== undefined && allowed !== undefined && retries < allowed) return true;
  const sleep = firstNumber(reply, pathsOf(retryPlaces, ['error_sleep'])) ?? 0;
  const reason = readTaskFailure(reply, '');
  // An announced pause counts only with these three states, so "cancelled" or "expired" stays
  // final here, and only if the reason is absent or the upstream's general one. A specific reason
  // such as "违规" makes the failure final.
  return (
    sleep > 0 &&
    ['error', 'failed', 'failure'].includes(status?.trim().toLowerCase() ?? '') &&
    (reason === '' || reason.includes('生成过程中出现异常'))
  );
}

/** Where the gateway of `baseOrUrl` serves the finished video of this id. */
export function videoContentUrl(baseOrUrl: string, id: string): string {
  const gateway = baseOrUrl.replace(/\/v1\/.*$/s, '').replace(/\/+$/, '');
  return `${gateway}/v1/videos/${encodeURIComponent(id)}/content`;
}

const videoIdPaths = pathsOf(['', 'data', 'output', 'detail', 'data.detail'], ['id']);

/** The address of a finished video that the reply names only by its id. */
export function videoContentUrlFromReply(reply: unknown, baseOrUrl: string): string | undefined {
  const id = firstText(reply, videoIdPaths);
  const isVideo = firstText(reply, ['object', 'data.object']) === 'video';
  // The prefix "video_" is proof enough. Otherwise the reply must call itself a video and the id
  // must not contain "task_", since that names the task and not the clip. Without an id the second
  // half can still be true, hence the check of `id` below.
  const names = id?.startsWith('video_') || (isVideo && !id?.includes('task_'));
  return id && names ? videoContentUrl(baseOrUrl, id) : undefined;
}
