/*
 * Reports a text task as two events, `task.start` and `task.settle`, tied together by one random
 * id. `openTextTask` sends the first at once and returns a closure that keeps the id and start
 * time for the second.
 */
import { trackEvent } from '@/platform/telemetry/trackEvent';
import type { ErrorClass } from '../errors/classifyGenerationError';

const assistantChat = 'assistant.chat';

/** Notes that a text task begins; answers its id. */
export function startChatTelemetry({
  featureKey = assistantChat,
  modelId,
  attachmentCount,
}: {
  featureKey?: string;
  modelId?: string;
  attachmentCount: number;
}): string {
  const taskUid = crypto.randomUUID();
  // Two attachments give "multimodal" with `ref_image_count` 2; none gives "text" and leaves the
  // count out.
  trackEvent('task.start', {
    feature_key: featureKey,
    task_uid: taskUid,
    entry: featureKey === assistantChat ? 'chat' : 'panel',
    mode: 'TEXT',
    task_type: attachmentCount > 0 ? 'multimodal' : 'text',
    ...(modelId && { model_id: modelId }),
    ...(attachmentCount > 0 && { ref_image_count: attachmentCount }),
  });
  return taskUid;
}

export interface TaskFailure {
  code: 'TIMEOUT' | 'USER_ABORTED' | 'REQUEST_ERROR' | 'STREAM_ERROR';
  errorClass?: ErrorClass;
}

/** Starts the telemetry of a task; answers how to end it, which works once. */
export function openTextTask(task: Parameters<typeof startChatTelemetry>[0]) {
  // `Date.now()` follows the wall clock, which can be set back meanwhile, so the duration below is
  // held at 0 or more.
  const startedAt = Date.now();
  const taskUid = startChatTelemetry(task);
  let isOpen = true;
  return function settle(failure?: TaskFailure): void {
    if (!isOpen) return;
    // Closed before the event is sent, so a later call returns early and the first outcome stands.
    isOpen = false;
    trackEvent('task.settle', {
      task_uid: taskUid,
      value: Math.max(0, Date.now() - startedAt),
      feature_key: task.featureKey ?? assistantChat,
      status: failure ? 'failed' : 'success',
      ...(failure && { error_code: failure.code }),
      ...(failure?.errorClass && { error_class: failure.errorClass }),
    });
  };
}
