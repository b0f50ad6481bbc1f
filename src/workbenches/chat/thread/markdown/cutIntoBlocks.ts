import { Lexer } from 'marked';

export interface CutText {
  text: string;
  /** The blocks that make up the text. Only the last two can still change when the text grows. */
  blocks: readonly string[];
  /** Set when parsing the text would block the page for seconds or overflow the stack. */
  isTangled?: true;
}

const deepest = 50;
const mostSigns = 400;
const marker = String.raw`(?:>|(?:[-+*]|\d{1,9}[.)])(?=[ \t]|$))`;
const markersAhead = new RegExp(String.raw`^(?:[ \t]*${marker})+`);
const singleMarker = new RegExp(marker, 'g');
const fence = /^[ \t]*(`{3,}|~{3,})/;
/** Matches pairs of signs that are closed within their line, which are parsed quickly. */
const paired = /(\*\*|~~|[*_~`])[^*_~`[\]]+\1|\[[^*_~`[\]]*\]/g;
/** The cost of such a sign compared with an unpaired one. */
const pairedShare = 0.1;

const countSigns = (text: string) => text.match(/[*_~`[\]]/g)?.length ?? 0;

/**
 * Whether parsing a text would take far too long: quotes and lists stand in each other more deeply than anybody writes
 * them, or a paragraph has hundreds of signs that may belong together in any way.
 */
export function isTangled(text: string): boolean {
  /** The indents of the list items and quotes around the present line. */
  let open: number[] = [];
  let signs = 0;
  let openFence = '';
  for (const line of text.split('\n')) {
    const mark = fence.exec(line)?.[1] ?? '';
    const wasCode = openFence !== '';
    if (!wasCode) openFence = mark;
    else if (mark.startsWith(openFence)) openFence = '';
    const isCode = wasCode || openFence !== '';
    const indent = line.search(/\S/);
    const ahead = markersAhead.exec(line)?.[0];
    if (isCode || indent < 0 || ahead || line[indent] === '|') signs = 0;
    if (isCode || indent < 0) continue;
    const loose = countSigns(line.replace(paired, ''));
    signs += loose + (countSigns(line) - loose) * pairedShare;
    open = open.filter(column => column < indent);
    const markers = ahead?.match(singleMarker)?.length ?? 0;
    if (signs > mostSigns || open.length + markers > deepest) return true;
    if (markers > 0) open.push(indent);
  }
  return false;
}

function cut(text: string): string[] {
  const blocks: string[] = [];
  for (const { type, raw } of new Lexer().blockTokens(text)) {
    if (type === 'space' && blocks.length > 0) blocks[blocks.length - 1] += raw;
    else blocks.push(raw);
  }
  return blocks;
}

/**
 * Cuts markdown into blocks that can be drawn separately. In a text that has grown, only the last blocks are cut anew.
 */
export function cutIntoBlocks(given: string, before?: CutText): CutText {
  const text = given.replace(/\r\n?/g, '\n');
  const known = before && text.startsWith(before.text) ? before : undefined;
  if (known?.isTangled) return { text, blocks: [], isTangled: true };
  // The last two blocks may still change: a "2" after a list is a paragraph until its dot arrives.
  const finished = known?.blocks.slice(0, -2) ?? [];
  const rest = text.slice(finished.reduce((length, block) => length + block.length, 0));
  if (isTangled(rest)) return { text, blocks: [], isTangled: true };
  return { text, blocks: [...finished, ...cut(rest)] };
}

const definition = /^ {0,3}\[[^\]\n]+\]:/m;

/** Whether a text must be drawn as one block: its footnotes and link addresses may stand far from their use. */
export const isOnePiece = (text: string): boolean => definition.test(text);
