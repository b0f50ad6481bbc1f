import type { IncomingHttpHeaders } from 'node:http';

/** The headers of a message that may be passed on. */
export const without = (headers: IncomingHttpHeaders, own: RegExp): IncomingHttpHeaders =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !own.test(name)));
