/** What DashScope takes in one piece of a speech's text. */
export const speechPieceLimit = 20_000;

/** As DashScope counts: a Chinese character twice. */
export function dashScopeLength(text: string): number {
  let length = 0;
  for (const character of text) length += /\p{Script=Han}/u.test(character) ? 2 : 1;
  return length;
}

/** Behind each sentence. */
const sentenceEnds = /(?<=[。！？!?；;\n])|(?<=\.)(?=\s)/;

/** Cuts a text that is too long for one piece, at the ends of sentences where it has any. */
export function cutSpeechText(text: string, limit = speechPieceLimit): string[] {
  const pieces: string[] = [];
  let piece = '';
  let length = 0;
  function add(part: string, partLength: number) {
    if (length + partLength > limit && piece) {
      pieces.push(piece);
      piece = '';
      length = 0;
    }
    piece += part;
    length += partLength;
  }
  for (const sentence of text.split(sentenceEnds)) {
    const sentenceLength = dashScopeLength(sentence);
    if (sentenceLength <= limit) add(sentence, sentenceLength);
    else for (const character of sentence) add(character, dashScopeLength(character));
  }
  return piece ? [...pieces, piece] : pieces;
}
