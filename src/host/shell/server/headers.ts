import type { IncomingHttpHeaders } from 'node:http';

/** What may be passed on of a message's head. */
export const without = (headers: IncomingHttpHeaders, own: RegExp): IncomingHttpHeaders =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !own.test(name)));
