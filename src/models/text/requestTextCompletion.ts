/*
 * Gets one whole answer from a text model and reports the task's course to telemetry. The call is
 * prepared without streaming, and the task is settled before the text is returned or the error
 * rethrown.
 */
import { errorMessage } from '@/common/errors';
import { classifyGenerationError } from '../errors/classifyGenerationError';
import { missingKeyText } from '../transport/errors';
import { callTextModel } from './callTextModel';
import { attachmentsOf, type TextMessage } from './content/attachments';
import { prepareCall, type TextOptions } from './prepareCall';
import { openTextTask, type TaskFailure } from './taskTelemetry';

export function countAttachments(messages: readonly TextMessage[]): number {
  return messages.reduce((count, message) => count + attachmentsOf(message).length, 0);
}

function describeFailure(error: unknown, signal?: AbortSignal): TaskFailure {
  if (!signal?.aborted) {
    const code = 'REQUEST_ERROR';
    return { code, errorClass: classifyGenerationError(error, errorMessage(error), code) };
  }
  // `AbortSignal.timeout` gives a reason named "TimeoutError". Another reason, such as the
  // "AbortError" of a plain `abort()`, counts as the user's own stop.
  return signal.reason?.name === 'TimeoutError'
    ? { code: 'TIMEOUT', errorClass: 'TIMEOUT' }
    : { code: 'USER_ABORTED', errorClass: 'UNKNOWN' };
}

/** Asks a text model, and answers its whole text. */
export async function requestTextCompletion(
  messages: readonly TextMessage[],
  options: TextOptions,
  signal?: AbortSignal,
): Promise<string> {
  if (!options.apiKey) throw new Error(missingKeyText);
  const { featureKey, model } = options;
  // Only null turns telemetry off. An undefined key still opens a task, which is then filed under
  // the chat's default key.
  const settle =
    featureKey === null
      ? undefined
      : openTextTask({ featureKey, modelId: model, attachmentCount: countAttachments(messages) });
  try {
    // `prepareCall` is awaited inside the `try`, so its failure settles the task too.
    const text = await callTextModel({ ...(await prepareCall(messages, options, false)), signal });
    settle?.();
    return text;
  } catch (error) {
    settle?.(describeFailure(error, signal));
    throw error;
  }
}
