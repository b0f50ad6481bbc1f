import type { OnProgress } from '../../contract/generationParams';
import { firstText, pathsOf } from '../../tasks/readFields';
import { pollRelayedTask } from '../../tasks/relayPoll';

const videoPaths = pathsOf(['content', 'data.content'], ['video_url']);

/** Polls a task of the Ark form; `tasksUrl` is the address that it was submitted to. */
export function pollArkTask(
  tasksUrl: string,
  taskId: string,
  apiKey: string,
  onProgress?: OnProgress,
): Promise<string> {
  return pollRelayedTask(`${tasksUrl}/${encodeURIComponent(taskId)}`, apiKey, onProgress, {
    videoPaths,
    readFailure: reply =>
      [firstText(reply, ['error.code']), firstText(reply, ['error.message'])].filter(Boolean).join(': '),
  });
}
