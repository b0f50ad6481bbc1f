import type { ReplyParts } from '../messageText';

const thought = /^<think>(.*)<\/think>$/s;

/**
 * Gathers the pieces of a reply. Reasoning arrives in thousands of them, each between marks of its own: they become one,
 * or the marks would outweigh the words.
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
    /** Nothing when the model has put marks of its own into the answer. */
    parts: (): ReplyParts | undefined => (/<\/?think/.test(answer) ? undefined : { reasoning, answer }),
  };
}
