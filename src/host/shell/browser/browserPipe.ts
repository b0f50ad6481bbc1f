import type { Readable, Writable } from 'node:stream';
import { createKeyedListeners } from '@/common/listeners';

type Params = Record<string, unknown>;

interface Reply {
  id?: number;
  method?: string;
  params?: Params;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

/** The browser's debugging protocol over the two pipes of `--remote-debugging-pipe`. */
export interface BrowserPipe {
  /** `sessionId` names an attached page; without it the command goes to the browser itself. */
  send<Result = Params>(method: string, params?: Params, sessionId?: string): Promise<Result>;
  /** A command whose outcome nobody needs. */
  tell(method: string, params?: Params, sessionId?: string): void;
  /** Answers how to stop listening. */
  on<Event>(method: string, listener: (event: Event, sessionId: string | undefined) => void): () => void;
}

/** Messages are JSON texts that end with a NUL. Once the browser has gone, every command is rejected. */
export function openBrowserPipe(toBrowser: Writable, fromBrowser: Readable): BrowserPipe {
  const waiting = new Map<number, { resolve: (result: never) => void; reject: (error: Error) => void }>();
  const listeners = createKeyedListeners<[params: never, sessionId: string | undefined]>();
  let lastId = 0;
  let pieces: Buffer[] = [];
  let isOpen = true;

  function receive({ id, method, params, result, error, sessionId }: Reply) {
    if (id === undefined) return void listeners.call(method ?? '', params as never, sessionId);
    const waiter = waiting.get(id);
    waiting.delete(id);
    if (error) waiter?.reject(new Error(error.message));
    else waiter?.resolve(result as never);
  }

  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      pieces.push(chunk.subarray(start, end));
      const text = Buffer.concat(pieces).toString('utf8');
      pieces = [];
      start = end + 1;
      receive(JSON.parse(text) as Reply);
    }
    if (start < chunk.length) pieces.push(chunk.subarray(start));
  });

  function close() {
    isOpen = false;
    for (const { reject } of waiting.values()) reject(new Error('the browser has gone'));
    waiting.clear();
  }
  fromBrowser.on('close', close);
  fromBrowser.on('error', close);
  toBrowser.on('error', close);

  const send: BrowserPipe['send'] = (method, params = {}, sessionId) =>
    new Promise((resolve, reject) => {
      if (!isOpen) return reject(new Error('the browser has gone'));
      const id = ++lastId;
      waiting.set(id, { resolve, reject });
      toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });

  return {
    send,
    tell: (...command) => void send(...command).catch(() => {}),
    on: listeners.add,
  };
}
