import { failedAt } from '@/common/errors';
import { markOutcomeUnknown } from '../transport/deliveryOutcome';
import { missingKeyText } from '../transport/errors';
import { callTextModel } from './callTextModel';
import { attachmentsOf, type TextMessage } from './content/attachments';
import { StalledStream } from './eventStream';
import { prepareCall, type TextOptions } from './prepareCall';
import { countAttachments } from './requestTextCompletion';
import { openTextTask } from './taskTelemetry';

/**
 * A chat's thread as the model gets it: without the notices that the studio wrote into it, and without the model's
 * earlier reasoning, which would cost more than the answers.
 */
function threadOf(messages: readonly TextMessage[]): TextMessage[] {
  return messages
    .filter(({ role }) => role !== 'system')
    .map(message =>
      message.role === 'assistant'
        ? { ...message, content: message.content.replace(/<think>.*?<\/think>/gs, '') }
        : message,
    )
    .filter(message => message.content.trim() || attachmentsOf(message).length > 0);
}

/**
 * Asks a text model and hands on its text piece by piece. Ends with one call of `onDone` or `onError` and never fails
 * itself. An aborted answer is done with what has arrived, and so is one that the upstream leaves unfinished.
 */
export async function streamTextCompletion(
  messages: readonly TextMessage[],
  options: TextOptions,
  signal: AbortSignal | undefined,
  onPiece: (piece: string) => void,
  onDone: (text: string, hasBrokenOff?: boolean) => void,
  onError: (error: Error) => void,
): Promise<void> {
  if (!options.apiKey) return onError(new Error(missingKeyText));
  const settle = openTextTask({
    featureKey: options.featureKey ?? undefined,
    modelId: options.model,
    attachmentCount: countAttachments(messages),
  });
  let text = '';
  let hasBrokenOff = false;
  try {
    const call = await prepareCall(threadOf(messages), options, true);
    await callTextModel({
      ...call,
      signal,
      onCut() {
        hasBrokenOff = true;
      },
      reading: { noReaderText: 'API 响应缺少流读取器' },
      onUpdate(whole, piece) {
        text = whole;
        onPiece(piece);
      },
    });
  } catch (given) {
    const isStalled = given instanceof StalledStream;
    if (!signal?.aborted && !(isStalled && text)) {
      const error = isStalled ? markOutcomeUnknown('Gemini streaming timed out') : given;
      settle({ code: 'STREAM_ERROR' });
      return onError(error instanceof Error ? error : failedAt('聊天请求失败', error));
    }
    hasBrokenOff = !signal?.aborted;
  }
  settle(signal?.aborted ? { code: 'USER_ABORTED' } : undefined);
  onDone(text, hasBrokenOff);
}
