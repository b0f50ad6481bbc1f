/** The words with which gateways name a task's state, lower case. What no set holds means: keep polling. */
const successWords = new Set([
  'succeed',
  'succeeded',
  'success',
  'completed',
  'complete',
  'done',
  'finished',
]);

const failureWords = new Set(['failure', 'failed', 'fail', 'error', 'cancelled', 'canceled', 'expired']);

/** The upstream still works on the task, even when an address is there already: that of a preview. */
const runningWords = new Set([
  'pending',
  'queued',
  'submitted',
  'running',
  'processing',
  'in_progress',
  'image_downloading',
  'video_generating',
  'video_upsampling',
]);

const normalise = (word: string | undefined) => word?.trim().toLowerCase() ?? '';

export const isSuccessWord = (word: string | undefined) => successWords.has(normalise(word));
export const isFailureWord = (word: string | undefined) => failureWords.has(normalise(word));
export const isRunningWord = (word: string | undefined) => runningWords.has(normalise(word));

/** How far a task is whose reply names a stage but no number. */
const stageProgress: Record<string, number> = {
  pending: 10,
  queued: 10,
  submitted: 10,
  running: 10,
  image_downloading: 20,
  video_generating: 60,
  processing: 60,
  video_upsampling: 85,
};

export function progressOfStage(word: string | undefined): number | undefined {
  return isSuccessWord(word) ? 100 : stageProgress[normalise(word)];
}
