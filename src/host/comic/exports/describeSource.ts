import { redactUrl } from '@/common/redact';

const shorten = (text: string): string =>
  text.length <= 200 ? text : `${text.slice(0, 160)}…（共 ${text.length} 字符）`;

/** A reference as messages and logs may show it: without keys, and never a whole picture. */
export function describeSource(source: string): string {
  if (/^data:/i.test(source))
    return `${shorten(source.split(',', 1)[0] ?? '')},…（共 ${source.length} 字符）`;
  return shorten(/^https?:/i.test(source) ? redactUrl(source) : source);
}
