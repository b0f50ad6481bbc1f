import { firstText, parseJson } from '../tasks/readFields';

/** An upstream's raw failure text, taken apart. */
export interface ParsedUpstreamError {
  /** The message of the innermost service. */
  semanticMessage: string;
  errorCode: string | null;
  /** The status that a service behind the gateway answered. */
  innerStatus: number | null;
  httpStatus: number | null;
}

/** The place of the "}" that closes the "{" at `start`; -1 when none does. */
function closingBrace(text: string, start: number): number {
  let depth = 0;
  let quoted = false;
  for (let place = start; place < text.length; place++) {
    const character = text[place];
    if (quoted) {
      if (character === '\\') place++;
      else if (character === '"') quoted = false;
    } else if (character === '"') quoted = true;
    else if (character === '{') depth++;
    else if (character === '}' && --depth === 0) return place;
  }
  return -1;
}

export function extractFirstJsonObject(text: string): unknown {
  const start = text.indexOf('{');
  if (start < 0) return undefined;
  const parseTo = (end: number) => parseJson(text.slice(start, end + 1));
  return parseTo(closingBrace(text, start)) ?? parseTo(text.lastIndexOf('}'));
}

const messageFields = [
  'error.message',
  'message',
  'error_msg',
  'error_message',
  'fail_reason',
  'failure_reason',
  'detail.message',
  'detail',
  'msg',
  'error',
];

/** Codes such as "InvalidParameter.ImageSize", which platforms also put into their sentences. */
const spokenCode = /\b[A-Z][A-Za-z]+(?:\.[A-Z][A-Za-z]+)+\b/;

const statusIn = (text: string, pattern: RegExp) => {
  const digits = pattern.exec(text)?.[1];
  return digits ? Number(digits) : null;
};

/** Gateways wrap the failures of others, often as JSON inside a JSON text: the innermost message counts. */
export function parseUpstreamError(raw: string | null | undefined): ParsedUpstreamError {
  const text = raw?.trim() ?? '';
  let semanticMessage: string | undefined;
  let code: string | undefined;
  let object = extractFirstJsonObject(text);
  for (let level = 0; object && level < 4; level++) {
    const candidate = firstText(object, ['error.code', 'code'])?.trim();
    if (candidate && /^[A-Za-z][\w.-]*$/.test(candidate)) code = candidate;
    const message = firstText(object, messageFields);
    if (!message) break;
    semanticMessage = message;
    object = extractFirstJsonObject(message);
  }
  semanticMessage ??= /^HTTP\s+\d+:[^\n]*\n(.+)$/is.exec(text)?.[1]?.trim() || text;
  return {
    semanticMessage,
    errorCode: spokenCode.exec(semanticMessage)?.[0] ?? spokenCode.exec(text)?.[0] ?? code ?? null,
    innerStatus: statusIn(text, /status code:\s*(\d{3})/i),
    httpStatus: statusIn(text, /^HTTP\s+(\d{3})/i),
  };
}
