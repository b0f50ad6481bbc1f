import { jsonrepair } from 'jsonrepair';
import { attempt } from '@/common/attempt';
import { isRecord } from '@/common/isRecord';

/** An object or list as a model has written it. */
export interface WrittenJson {
  /** The text with its quotes and line feeds escaped, which models forget. */
  json: string;
  /** The place behind its last bracket in the answer; nothing when the answer ends before. */
  end?: number;
  /** The end of the last whole entry in `json`, and the brackets that are open there. */
  lastWhole: { at: number; open: string };
}

/** What may follow a text: in an object its colon or the next name, in a list the next entry. Models forget commas. */
const afterText = {
  '{': /\s*(?:[:}\]]|$|,\s*(?:"[^"]*(?:"\s*:|"?$)|[}\]]|$)|"\w+"\s*:|(?:,\s*)?\/[/*])/y,
  '[': /\s*(?:[}\]]|$|,\s*(?:["{[\d\]}-]|true|false|null|$)|\n\s*["{[]|(?:,\s*)?\/[/*])/y,
};
/** Behind an entry, not within an address, or a text in other quotes. */
const comment = /(?<=[\s,{}[\]"])(?:\/\/.*|\/\*[\s\S]*?\*\/)/y;

function endsText(text: string, quote: number, open: string): boolean {
  const after = afterText[open.endsWith('[') ? '[' : '{'];
  after.lastIndex = quote + 1;
  return after.test(text);
}

const escaped: Record<string, string> = { '"': '\\"', '\n': '\\n', '\r': '\\r', '\t': '\\t' };

/**
 * Reads the object or list that begins at `start`. Only its own entries and those of its lists count as whole entries,
 * not deeper ones.
 */
export function readWritten(text: string, start: number): WrittenJson {
  let [json, open] = ['', ''];
  let isText = false;
  let lastWhole = { at: 1, open: text.charAt(start) };
  for (let at = start; at < text.length; at += 1) {
    const character = text.charAt(at);
    if (isText) {
      if (character === '\\') json += character + text.charAt(++at);
      else if (character === '"' && endsText(text, at, open)) {
        isText = false;
        json += character;
      } else json += escaped[character] ?? character;
      continue;
    }
    comment.lastIndex = at;
    if (comment.test(text)) {
      at = comment.lastIndex - 1;
      continue;
    }
    if (character === ',' && open.length <= 2) lastWhole = { at: json.length, open };
    json += character;
    if (character === '"') isText = true;
    else if (character === '{' || character === '[') open += character;
    else if (character === '}' || character === ']') {
      open = open.slice(0, -1);
      if (!open) return { json, end: at + 1, lastWhole };
      if (open.length <= 2) lastWhole = { at: json.length, open };
    }
  }
  return { json, lastWhole };
}

/** Parses what a model has written, and repairs what is still wrong with it. */
export const parseWritten = (json: string): unknown =>
  attempt(() => JSON.parse(json)) ?? attempt(() => JSON.parse(jsonrepair(json)));

/** The longest text between these brackets, whatever stands around it. One without its end isn't read. */
function longestWritten(answer: string, bracket: '{' | '['): unknown {
  let longest = '';
  for (let start = answer.indexOf(bracket); start >= 0; ) {
    const { json, end } = readWritten(answer, start);
    if (end === undefined) break;
    if (json.length > longest.length) longest = json;
    start = answer.indexOf(bracket, end);
  }
  return parseWritten(longest);
}

/** The JSON object in a model's answer. */
export function objectInAnswer(answer: string): Record<string, unknown> | undefined {
  const value = longestWritten(answer, '{');
  return isRecord(value) ? value : undefined;
}

/** The JSON list in a model's answer. */
export function listInAnswer(answer: string): unknown[] | undefined {
  const value = longestWritten(answer, '[');
  return Array.isArray(value) ? value : undefined;
}
