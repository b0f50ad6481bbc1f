/** What a text model of the sandbox was asked. */
export interface Question {
  model: string;
  text: string;
  /** Beside the words: pictures, sounds, files. */
  attachments: number;
  /** The model was asked for its reasoning. */
  thinking: boolean;
}

export interface TextAnswer {
  reasoning: string;
  text: string;
}

/** Enough to see who was asked what, and long enough to watch it arrive. */
export function answerInWords({ model, text: question, attachments, thinking }: Question): TextAnswer {
  const seen = attachments > 0 ? `，并看了 ${attachments} 个附件` : '';
  const asked = question.length > 200 ? `${question.slice(0, 200)}…` : question;
  return {
    reasoning: thinking ? '先想一想该怎么回答。' : '',
    text: `我是沙盒里的 ${model}。收到你的问题${seen}：\n\n> ${asked}\n\n这是一段练习回答，用来查看文字如何逐段出现。😀`,
  };
}

/** A text as models write it, a few characters at a time. */
export function tokensOf(text: string): string[] {
  const characters = [...text];
  return characters.flatMap((_, place) =>
    place % 3 === 0 ? characters.slice(place, place + 3).join('') : [],
  );
}

/** What a user's message holds, when its parts name their type. */
export function readParts(content: string | readonly { type: string; text?: string }[]) {
  const parts = typeof content === 'string' ? [{ type: 'text', text: content }] : content;
  const isText = ({ type }: { type: string }) => type === 'text' || type === 'input_text';
  return {
    text: parts.map(part => (isText(part) ? part.text : '')).join(''),
    attachments: parts.filter(part => !isText(part)).length,
  };
}

/** The last thing that the user said. */
export function lastQuestion(
  messages: readonly { role: string; content: string | readonly { type: string; text?: string }[] }[],
) {
  return readParts(messages.findLast(({ role }) => role === 'user')?.content ?? '');
}
