import { isWebAddress } from '@/common/webAddress';
import type { ModelRequest } from '../contract/generationParams';
import { finishedTaskId, scopeTaskId } from '../contract/taskIds';
import { acceptedId } from '../tasks/awaitOrder';
import { extractVideoTaskId, readTaskMediaUrl, readTaskStatus } from '../tasks/taskReply';
import { isRunningWord } from '../tasks/taskWords';
import { postPaid } from '../transport/gateway';

export interface VideoSubmission {
  url: string;
  /** JSON, or a form. */
  body: object;
  scope: string;
  /** The user's text when the answer names no task. */
  noTaskText?: string;
  /** Where the answer names its task, if not in the usual places. */
  idPaths?: readonly string[];
  extraHeaders?: Record<string, string>;
}

/** Submits a paid request; answers the scoped id of its task, or of the video that is there at once. */
export async function submitVideo(
  request: Pick<ModelRequest, 'apiKey' | 'order' | 'debugResultId'>,
  { url, body, scope, noTaskText = 'API 未返回任务ID', idPaths, extraHeaders }: VideoSubmission,
): Promise<string> {
  const reply = await postPaid(url, request, body, extraHeaders);
  const address = readTaskMediaUrl(reply);
  // A running task may name the address at which its video will stand.
  if (address && isWebAddress(address) && !isRunningWord(readTaskStatus(reply)))
    return finishedTaskId(address);
  return scopeTaskId(scope, acceptedId(extractVideoTaskId(reply, idPaths), noTaskText, reply));
}
