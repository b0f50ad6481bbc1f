import { firstText } from '../tasks/readFields';

/** How an answer has ended, whatever the protocol, whole or in the events of a stream. */
export interface AnswerEnding {
  finishReason?: string;
  /** Why the model wouldn't answer, in its own words. */
  refusal?: string;
}

const finishPaths = [
  'choices.0.finish_reason',
  'candidates.0.finishReason',
  'stop_reason',
  'delta.stop_reason',
  'incomplete_details.reason',
  'response.incomplete_details.reason',
];
const refusalPaths = [
  'choices.0.message.refusal',
  'choices.0.delta.refusal',
  // A question that was blocked before any model saw it.
  'promptFeedback.blockReasonMessage',
  'promptFeedback.blockReason',
];

export function endingOf(reply: unknown): AnswerEnding {
  const [finishReason, refusal] = [firstText(reply, finishPaths), firstText(reply, refusalPaths)];
  return { ...(finishReason && { finishReason }), ...(refusal && { refusal }) };
}

const cutReasons = ['length', 'max_tokens', 'max_output_tokens'];

/** The limit came before the answer's own end. */
export const isCut = ({ finishReason = '' }: AnswerEnding) => cutReasons.includes(finishReason.toLowerCase());

/** The services' words for what their filters have held back, a picture or a text. */
const filteredReasons = new Set([
  'content_filter',
  'safety',
  'blocked_safety',
  'image_safety',
  'recitation',
  'image_recitation',
  'blocklist',
  'prohibited_content',
  'image_prohibited_content',
  'spii',
  'sensitive',
  'refusal',
]);

export const isFiltered = ({ finishReason = '', refusal = '' }: AnswerEnding) =>
  refusal.trim() !== '' || filteredReasons.has(finishReason.trim().toLowerCase());
