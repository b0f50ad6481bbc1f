import { endsSentence, piecesOf } from '@/common/speechText';
import type { KouboCaption } from '../records';

export interface Alignment {
  segments: KouboCaption[];
  aligned: boolean;
  /** Why the recognised texts stay. */
  reason?: 'empty-asr' | 'empty-script' | 'length-mismatch' | 'low-similarity';
}

/** Letters, digits and signs that are spoken. */
const countable = /[\p{L}\p{N}\p{S}%&@#]/u;
/** Signs that stand before their word. */
const leading = /[\s“‘「『《〈（([{【]/u;
/** Scripts whose words aren't parted by blanks. */
const unspaced = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{P}]/u;
const clauseEnd = /[，,、：:…]/;

const charactersOf = (text: string): string[] =>
  [...text].filter(character => countable.test(character)).map(character => character.toLowerCase());

/** A word, or a Chinese character. */
interface Word {
  /** The letters that are compared. */
  spoken: string;
  /** The word's place in the text, with the signs that can't be parted from it. */
  start: number;
  end: number;
}

function wordsOf(text: string): Word[] {
  let end = 0;
  return piecesOf(text).flatMap(piece => {
    const start = end;
    end += piece.length;
    const spoken = charactersOf(piece).join('');
    return spoken ? { spoken, start, end } : [];
  });
}

function sharedCount(a: readonly string[], b: readonly string[]): number {
  const left = new Map<string, number>();
  for (const character of a) left.set(character, (left.get(character) ?? 0) + 1);
  return b.filter(character => {
    const count = left.get(character) ?? 0;
    if (count > 0) left.set(character, count - 1);
    return count > 0;
  }).length;
}

function commonSubsequence(a: readonly string[], b: readonly string[]): number {
  let above = new Uint16Array(b.length + 1);
  for (const character of a) {
    const row = new Uint16Array(b.length + 1);
    for (let at = 0; at < b.length; at++) {
      row[at + 1] = b[at] === character ? (above[at] ?? 0) + 1 : Math.max(row[at] ?? 0, above[at + 1] ?? 0);
    }
    above = row;
  }
  return above[b.length] ?? 0;
}

const mostPairs = 4_000_000;

/** From 0 to 1: how much of the longer list the other has in the same order. For long texts the order doesn't count. */
export function textSimilarity(a: readonly string[], b: readonly string[]): number {
  const longer = Math.max(a.length, b.length);
  if (longer === 0) return 0;
  const shared = a.length * b.length > mostPairs ? sharedCount(a, b) : commonSubsequence(a, b);
  return shared / longer;
}

/** More words than these would take too much memory: half an hour of speech. */
const mostWordPairs = 25_000_000;

/** Which words the two texts share in order: pairs of their places. Of long texts none are looked for. */
function sharedWords(written: readonly Word[], heard: readonly Word[]): [number, number][] {
  const width = heard.length + 1;
  if (written.length * heard.length > mostWordPairs) return [];
  /** How many words are shared from a pair of places on. */
  const shared = new Uint16Array((written.length + 1) * width);
  const sharedFrom = (row: number, column: number) => shared[row * width + column] ?? 0;
  const isSame = (row: number, column: number) => written[row]?.spoken === heard[column]?.spoken;
  for (let row = written.length - 1; row >= 0; row--) {
    for (let column = heard.length - 1; column >= 0; column--) {
      shared[row * width + column] = isSame(row, column)
        ? sharedFrom(row + 1, column + 1) + 1
        : Math.max(sharedFrom(row + 1, column), sharedFrom(row, column + 1));
    }
  }
  const pairs: [number, number][] = [];
  let [row, column] = [0, 0];
  while (row < written.length && column < heard.length) {
    if (isSame(row, column)) pairs.push([row++, column++]);
    else if (sharedFrom(row + 1, column) >= sharedFrom(row, column + 1)) row++;
    else column++;
  }
  return pairs;
}

/** Whether the script pauses in front of this word. */
function isPause(text: string, script: readonly Word[], at: number): boolean {
  const [before, after] = [script[at - 1], script[at]];
  if (!before || !after) return false;
  const until = text.slice(before.start, after.start);
  return endsSentence(until) || clauseEnd.test(/[\s\p{P}]*$/u.exec(until)?.[0] ?? '');
}

/** A line rather begins behind a pause than so many words beside it. */
const pauseRadius = 3;

/**
 * The words with which the lines begin. Words that were heard as written tell where; between them a line begins
 * in proportion, at a pause if there is one.
 */
function boundariesOf(text: string, script: readonly Word[], lines: readonly (readonly Word[])[]): number[] {
  const heard = lines.flat();
  const pairs = [[-1, -1], ...sharedWords(script, heard), [script.length, heard.length]] as const;
  const boundaries = [0];
  let begin = 0;
  for (const line of lines.slice(0, -1)) {
    begin += line.length;
    const next = pairs.findIndex(([, place]) => place >= begin);
    const [last, lastHeard] = pairs[next - 1] ?? [-1, -1];
    const [end, heardEnd] = pairs[next] ?? [script.length, heard.length];
    const first = last + 1;
    const [before, after] = [begin - lastHeard - 1, heardEnd - begin];
    // The text may have ended before: in the silence behind it, thanks and the like are heard.
    const isOver = end === script.length && before >= end - first;
    const middle = isOver ? end : first + Math.round((before / (before + after || 1)) * (end - first));
    // Where heard words are unmatched on one side only, all unmatched written ones belong to that side.
    const isKnown = isOver || (before === 0 ? after > 0 : after === 0);
    const [pause] = Array.from({ length: isKnown ? 0 : end - first + 1 }, (_, step) => first + step)
      .filter(at => Math.abs(at - middle) <= pauseRadius && isPause(text, script, at))
      .toSorted((a, b) => Math.abs(a - middle) - Math.abs(b - middle));
    boundaries.push(Math.max(boundaries.at(-1) ?? 0, pause ?? middle));
  }
  return [...boundaries, script.length];
}

/** Where a line begins in the text: opening marks go with what follows them. */
function offsetOf(text: string, script: readonly Word[], boundary: number): number {
  if (boundary === 0) return 0;
  const earliest = script[boundary - 1]?.end ?? 0;
  let offset = script[boundary]?.start ?? text.length;
  while (script[boundary] && offset > earliest && leading.test(text[offset - 1] ?? '')) offset--;
  return offset;
}

/** Joins a text to one line: blanks stay between words only. */
const inOneLine = (text: string): string =>
  text
    .replace(/\s+/g, (_blank, at: number) => {
      const before = text[at - 1] ?? '';
      const after = text.slice(at).trimStart()[0] ?? '';
      return unspaced.test(before) && unspaced.test(after) ? '' : ' ';
    })
    .trim();

/** Why a script can't be what was said; nothing when it can. */
function mismatchOf(written: readonly string[], heard: readonly string[]): Alignment['reason'] {
  const ratio = written.length / heard.length;
  if (ratio < 0.8 || ratio > 1.25) return 'length-mismatch';
  return textSimilarity(written, heard) < 0.6 ? 'low-similarity' : undefined;
}

/**
 * The recognised lines with the script's own words: what was written is right, when it was said is heard. A script that
 * isn't what was said stays out. Of a synthesised voice the words are known: `said` then takes the script's place, and a
 * line that has none of them was never said.
 */
export function alignSubtitlesToScript(
  recognised: readonly KouboCaption[],
  script: string,
  said?: string,
): Alignment {
  const unaligned = (reason: Alignment['reason']): Alignment => ({
    segments: recognised.map(segment => ({ ...segment })),
    aligned: false,
    reason,
  });
  if (recognised.length === 0) return unaligned('empty-asr');
  const text = said && mismatchOf(charactersOf(script), charactersOf(said)) ? said : script;
  const written = charactersOf(text);
  if (written.length === 0) return unaligned('empty-script');
  const heard = recognised.flatMap(segment => charactersOf(segment.text));
  if (heard.length === 0) return unaligned('empty-asr');
  const mismatch = said ? undefined : mismatchOf(written, heard);
  if (mismatch) return unaligned(mismatch);

  const words = wordsOf(text);
  const lines = recognised.map(segment => wordsOf(segment.text));
  const offsets = boundariesOf(text, words, lines).map(at => offsetOf(text, words, at));
  const segments = recognised.flatMap((segment, index) => {
    const line = inOneLine(text.slice(offsets[index], offsets[index + 1]));
    return line || !said ? { ...segment, text: line || segment.text } : [];
  });
  return { segments, aligned: true };
}
