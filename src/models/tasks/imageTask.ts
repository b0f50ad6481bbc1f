/*
 * Polls an image task until the address of its image is there, and reports progress on the way.
 * The prefix of the task id picks one of two routes; both hand an `ask` function to
 * `pollUntilDone`, which does the waiting and the counting. In each `ask`, undefined means "ask
 * again", a value ends the poll with success, and an error that leaves it ends the poll at once.
 * Progress is reported before the state is judged, so a reply that turns out to be a failure may
 * still have moved it.
 */
import { productBase } from '../contract/endpoints';
import { fetchJsonWithRetry, jsonHeaders } from '../transport/gateway';
import { createGrokQuery } from './grokQuery';
import { findImageInResponse, readImageTaskProgress } from './imageResult';
import { firstText, pathsOf } from './readFields';
import { pollUntilDone } from './schedule';
import { TaskFailedError } from './taskFailedError';
import { formatTaskFailure } from './taskFailure';
import { throughOutages } from './taskQuery';
import { isFailureWord, isSuccessWord } from './taskWords';

const shortNames = ['status', 'task_status'];
const stateNames = [...shortNames, 'state', 'status_name'];
/**
 * The order is the preference: the reply's top level, then `data`, then `output` and `detail`,
 * which are searched for the two short names only. An empty text doesn't stop the search: `{
 * status: '', data: { state: 'Done' } }` gives "Done".
 */
const statePaths = [...pathsOf(['', 'data'], stateNames), ...pathsOf(['output', 'detail'], shortNames)];

const stateOf = (reply: unknown) => firstText(reply, statePaths);

export const isTaskSucceeded = (reply: unknown) => isSuccessWord(stateOf(reply));
export const isTaskFailed = (reply: unknown) => isFailureWord(stateOf(reply));

type OnProgress = (percent: number) => void;

const grokImagePaths = [
  ...pathsOf([''], ['image_url', 'video_url', 'url']),
  ...pathsOf(['output'], ['image_url', 'video_url']),
  ...pathsOf(['data'], ['url', 'image_url', 'video_url']),
  'images.0.url',
  'images.0',
];

/** Grok makes its images on the road of the videos. */
function pollGrokImage(taskId: string, apiKey: string, baseUrl: string, onProgress?: OnProgress) {
  const ask = createGrokQuery({ baseUrl, apiKey, taskId });
  return pollUntilDone({
    kind: 'image',
    ask: () =>
      ask(reply => {
        const progress = readImageTaskProgress(reply);
        // Compared with undefined, not tested for truth, so that a progress of 0 is reported too.
        if (progress !== undefined) onProgress?.(progress);
        // Narrower than `stateOf`: a state that stands only under `data` isn't seen here, and the
        // task counts as still running.
        const state = firstText(reply, shortNames);
        if (isFailureWord(state)) throw new TaskFailedError(formatTaskFailure(reply, '生成失败'));
        if (!isSuccessWord(state)) return undefined;
        const image = firstText(reply, grokImagePaths);
        // A plain Error, since the upstream spoke of success: `hasTaskFailed` answers false for
        // it.
        if (!image) throw new Error('任务成功但未返回图片 URL');
        return image;
      }),
  });
}

function pollDrawResult(taskId: string, apiKey: string, baseUrl: string, onProgress?: OnProgress) {
  // Built once for all questions; a text body can be sent again on each retry.
  const request = {
    method: 'POST',
    headers: jsonHeaders(apiKey),
    body: JSON.stringify({ id: taskId, task_id: taskId }),
  };
  return pollUntilDone({
    kind: 'image',
    ask: async () => {
      // The delays of `throughOutages` add up to a minute. An error that outlasts them ends the
      // whole poll, as `pollUntilDone` catches nothing.
      const reply = await fetchJsonWithRetry(`${baseUrl}/v1/draw/result`, request, throughOutages);
      const progress = readImageTaskProgress(reply);
      if (progress !== undefined) onProgress?.(progress);
      if (isTaskFailed(reply)) throw new TaskFailedError(formatTaskFailure(reply, '生成失败'));
      if (!isTaskSucceeded(reply)) return undefined;
      // Reported even if the image is still missing, so 100 may come several times before the poll
      // ends.
      onProgress?.(100);
      // A success may be told a moment before its image is there.
      return findImageInResponse(reply);
    },
  });
}

/** Polls an image task of the product's gateway; answers the image's address. */
export function pollImageTask(
  taskId: string,
  apiKey: string,
  baseUrl?: string,
  { onProgress }: { onProgress?: OnProgress } = {},
): Promise<string> {
  // The id is handed on whole, prefix included.
  const poll = taskId.startsWith('grok:') ? pollGrokImage : pollDrawResult;
  return poll(taskId, apiKey, productBase(baseUrl), onProgress);
}
