import { readyLineStart } from '../runtimeTable';

/** Where the runtime serves its page. */
export interface ReadyLine {
  url: string;
  port: number;
  token: string | null;
}

/** The line in which the runtime tells where its page is; nothing for any other. */
export function parseReadyLine(line: string): ReadyLine | undefined {
  const text = line.trim();
  const [, address] = /^(\S+)(?: \(LAN: .*\))?$/.exec(text.slice(readyLineStart.length)) ?? [];
  if (!text.startsWith(readyLineStart) || !address || !URL.canParse(address)) return undefined;
  const url = new URL(address);
  const { protocol, hostname, port, pathname, hash, searchParams } = url;
  const keys = [...searchParams.keys()];
  const token = searchParams.get('token');
  const isOwn = protocol === 'http:' && hostname === '127.0.0.1' && port !== '' && pathname === '/' && !hash;
  const isPlain = keys.length === 0 || (keys.length === 1 && Boolean(token));
  return isOwn && isPlain ? { url: url.href, port: Number(port), token } : undefined;
}
