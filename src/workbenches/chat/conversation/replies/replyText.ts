import type { ReplyParts } from '../messageText';

const thought = /^<think>(.*)<\/think>$/s;

/**
 * Gathers the pieces of a reply. Reasoning arrives in thousands of pieces, each with its own tags. They are joined, or
 * the tags would be longer than the text.
 */
export function createReplyText() {
  let reasoning = '';
  let answer = '';
  return {
    add(piece: string): void {
      const [, thinking] = (!answer && thought.exec(piece)) || [];
      if (thinking === undefined) answer += piece;
      else reasoning += thinking;
    },
    content: (): string => (reasoning ? `<think>${reasoning}</think>${answer}` : answer),
    /** The reasoning and the answer; nothing when the model has put its own tags into the answer. */
    parts: (): ReplyParts | undefined => (/<\/?think/.test(answer) ? undefined : { reasoning, answer }),
  };
}
