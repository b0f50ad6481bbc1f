/** What DashScope takes in one piece of a speech's text. */
export const speechPieceLimit = 20_000;

/** As DashScope counts: a Chinese character twice. */
export function dashScopeLength(text: string): number {
  let length = 0;
  for (const character of text) length += /\p{Script=Han}/u.test(character) ? 2 : 1;
  return length;
}

/** "e.g.", "J." and their like go on behind their full stop; "I." doesn't. */
const shortened = String.raw`(?<![\p{L}\p{N}])(?:[a-zA-HJ-Z]|Mrs?|Ms|Dr|Prof|St|vs)`;
/** "1." in front of a line only counts it. */
const lineNumber = String.raw`(?:^|\n)\s*\d{1,2}`;
/** What ends a sentence, in Chinese and in English. A full stop in front of a letter stands in a number or an address. */
const lastSign = String.raw`(?:[。！？!?；;\n]|(?<!${shortened}|${lineNumber})\.(?=[\s\p{P}]|$))`;
const sentenceEnds = new RegExp(`(?<=${lastSign})`, 'u');
const endsInSign = new RegExp(`${lastSign}[\\s\\p{P}]*$`, 'u');

/** The sentences with all that stands behind them: joined, they are the text. */
export const sentencesOf = (text: string): string[] => text.split(sentenceEnds);

/** Whether nothing of a sentence is open behind this text. */
export const endsSentence = (text: string): boolean => endsInSign.test(text);

const unbroken = /\s+|(?:[^\s\p{sc=Han}\u3000-\u30ff\uff00-\uffef—…“”‘’]|(?<=\p{L})’(?=\p{L}))+|./gsu;

/** The text in pieces that no line may break: words with their signs, single Chinese characters, blanks. */
export const piecesOf = (text: string): string[] => text.match(unbroken) ?? [];

/** 500 Chinese characters fill two minutes. */
const secondsPerCharacter = 120 / 500;
/** A word of letters takes as long as so many Chinese characters. */
const charactersPerWord = 1.5;
const words = /(?:(?![\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{sc=Thai}])[\p{L}\p{M}'’])+/gu;

/** About how long a voice of the usual speed takes to say the text. */
export function spokenSeconds(text: string): number {
  const count = text.match(words)?.length ?? 0;
  const others = [...text.replace(words, '').replace(/\s/g, '')].length;
  return (others + count * charactersPerWord) * secondsPerCharacter;
}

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
  for (const sentence of sentencesOf(text)) {
    const sentenceLength = dashScopeLength(sentence);
    if (sentenceLength <= limit) add(sentence, sentenceLength);
    else for (const character of sentence) add(character, dashScopeLength(character));
  }
  return piece ? [...pieces, piece] : pieces;
}
