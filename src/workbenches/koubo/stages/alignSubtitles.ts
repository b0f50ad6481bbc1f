import type { KouboCaption } from '../records';

export interface Alignment {
  segments: KouboCaption[];
  aligned: boolean;
  /** Why the recognised texts stay. */
  reason?: 'empty-asr' | 'empty-script' | 'length-mismatch' | 'low-similarity';
}

/** Letters, digits and signs that are spoken. */
const countable = /[\p{L}\p{N}\p{S}%&@#]/u;
/** Stand in front of what they belong to. */
const leading = /[\s“‘「『《〈（([{【]/u;
/** Their words aren't parted by blanks. */
const unspaced = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{P}]/u;
const pause = /[。！？!?；;，,、：:…\n]/;

interface ScriptCharacter {
  character: string;
  /** In UTF-16 units. */
  offset: number;
  length: number;
}

function charactersOf(text: string): ScriptCharacter[] {
  const found: ScriptCharacter[] = [];
  let offset = 0;
  for (const character of text) {
    if (countable.test(character))
      found.push({ character: character.toLowerCase(), offset, length: character.length });
    offset += character.length;
  }
  return found;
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

/** From 0 to 1: how much of the longer list the other has in the same order. Of long texts the order isn't looked at. */
export function textSimilarity(a: readonly string[], b: readonly string[]): number {
  const longer = Math.max(a.length, b.length);
  if (longer === 0) return 0;
  const shared = a.length * b.length > mostPairs ? sharedCount(a, b) : commonSubsequence(a, b);
  return shared / longer;
}

/** Whether the script pauses in front of this character. */
function isPause(text: string, script: readonly ScriptCharacter[], at: number): boolean {
  const [before, after] = [script[at - 1], script[at]];
  return Boolean(before && after && pause.test(text.slice(before.offset + before.length, after.offset)));
}

/** Where each line begins, in countable characters; a line rather begins behind a pause than a character beside it. */
function boundariesOf(text: string, script: readonly ScriptCharacter[], counts: readonly number[]): number[] {
  const total = counts.reduce((sum, count) => sum + count, 0);
  const heardUntil = (index: number) => counts.slice(0, index).reduce((sum, count) => sum + count, 0);
  const plain = [...counts, 0].map((_, index) => Math.round((script.length * heardUntil(index)) / total));
  plain[plain.length - 1] = script.length;
  const refined = [0];
  for (let index = 1; index < plain.length - 1; index++) {
    const middle = plain[index] ?? 0;
    const [previous, next] = [refined[index - 1] ?? 0, plain[index + 1] ?? script.length];
    const room = Math.min(middle - previous, next - middle);
    const radius = Math.min(3, Math.max(1, Math.round(0.25 * room)));
    const nearby = Array.from({ length: 2 * radius + 1 }, (_, step) => middle - radius + step)
      .filter(at => at > previous && at < next && isPause(text, script, at))
      .toSorted((a, b) => Math.abs(a - middle) - Math.abs(b - middle));
    refined.push(nearby[0] ?? Math.max(previous, middle));
  }
  return [...refined, script.length];
}

/** The text offset of a boundary: opening marks go with what follows them. */
function offsetOf(text: string, script: readonly ScriptCharacter[], boundary: number): number {
  const character = script[boundary];
  if (boundary === 0) return 0;
  if (!character) return text.length;
  const before = script[boundary - 1];
  const earliest = before ? before.offset + before.length : 0;
  let { offset } = character;
  while (offset > earliest && leading.test(text[offset - 1] ?? '')) offset--;
  return offset;
}

/** One line: blanks stay between words only. */
const inOneLine = (text: string): string =>
  text
    .replace(/\s+/g, (_blank, at: number) => {
      const before = text[at - 1] ?? '';
      const after = text.slice(at).trimStart()[0] ?? '';
      return unspaced.test(before) && unspaced.test(after) ? '' : ' ';
    })
    .trim();

/**
 * The recognised lines with the script's own words: what was written is right, when it was said is heard. A script that
 * isn't what was said stays out.
 */
export function alignSubtitlesToScript(recognised: readonly KouboCaption[], text: string): Alignment {
  const unaligned = (reason: Alignment['reason']): Alignment => ({
    segments: recognised.map(segment => ({ ...segment })),
    aligned: false,
    reason,
  });
  if (recognised.length === 0) return unaligned('empty-asr');
  const script = charactersOf(text);
  if (script.length === 0) return unaligned('empty-script');
  const heard = recognised.map(segment => charactersOf(segment.text).map(({ character }) => character));
  const total = heard.flat().length;
  if (total === 0) return unaligned('empty-asr');
  const ratio = script.length / total;
  if (ratio < 0.8 || ratio > 1.25) return unaligned('length-mismatch');
  const written = script.map(({ character }) => character);
  if (textSimilarity(written, heard.flat()) < 0.6) return unaligned('low-similarity');

  const counts = heard.map(({ length }) => length);
  const offsets = boundariesOf(text, script, counts).map(at => offsetOf(text, script, at));
  const segments = recognised.map((segment, index) => ({
    ...segment,
    text: inOneLine(text.slice(offsets[index], offsets[index + 1])) || segment.text,
  }));
  return { segments, aligned: true };
}
