/*
 * Turns a `MessagePort` into calls that return promises, and events that can be listened to. Each
 * call posts a request under a new id and leaves a callback in `pending`; a response with that id
 * settles it, and otherwise its timer does. Events go to every handler registered under their
 * name.
 */
import type { BridgeErrorCode, BridgeEvent, BridgeRequest, BridgeResponse } from '@/common/cutBridge/frames';
import type { BridgeEvents, BridgeMethod, BridgeParams, BridgeResult } from '@/common/cutBridge/methods';
import { bridgeMethodTable } from '@/common/cutBridge/methodTable';
import { createLog } from '@/common/log';

const log = createLog('lumaro');

export class BridgeError extends Error {
  override name = 'BridgeError';
  readonly code: BridgeErrorCode;
  /** The message without its code. */
  readonly text: string;

  constructor(code: BridgeErrorCode, text: string) {
    super(`[${code}] ${text}`);
    this.code = code;
    this.text = text;
  }
}

/** The studio's own words to the user about a failed call. Errors with other codes have none. */
export function bridgeErrorMessage(failure: unknown): string | undefined {
  // Timeouts, for one, give undefined, and the caller needs words of its own.
  return failure instanceof BridgeError && failure.code === 'HOST_ERROR' ? failure.text : undefined;
}

/** The page's way to the studio. */
export interface WorkbenchBridge {
  /** Fails with a `BridgeError`. */
  call<Method extends BridgeMethod>(
    method: Method,
    params: BridgeParams<Method>,
    options?: { timeoutMs?: number },
  ): Promise<BridgeResult<Method>>;
  /** Answers how to stop listening. */
  onEvent<Name extends keyof BridgeEvents>(
    name: Name,
    handler: (payload: BridgeEvents[Name]) => void,
  ): () => void;
  pendingCount(): number;
}

export function createBridgeClient(port: MessagePort): WorkbenchBridge {
  const pending = new Map<number, (response: BridgeResponse) => void>();
  const handlers = new Map<string, Set<(payload: never) => void>>();
  let lastId = 0;

  function announce({ event, payload }: BridgeEvent) {
    // Goes through a copy, so handlers may subscribe or unsubscribe meanwhile without changing
    // this round.
    for (const handler of [...(handlers.get(event) ?? [])]) {
      try {
        handler(payload as never);
      } catch (error) {
        log.error(`桥事件 ${event} 的订阅者抛出异常`, error);
      }
    }
  }
  // A response whose id is no longer pending is dropped, as is any frame of another kind.
  port.addEventListener('message', ({ data }: MessageEvent<BridgeResponse | BridgeEvent | null>) => {
    if (data?.kind === 'res') pending.get(data.id)?.(data);
    else if (data?.kind === 'evt') announce(data);
  });
  // A port listened to with `addEventListener` delivers nothing until started. Starting it after
  // the listener is there means that messages queued so far aren't lost.
  port.start();

  return {
    // Without a timeout from the caller, the method's own in the table counts.
    call: (method, params, { timeoutMs = bridgeMethodTable[method].timeoutMs } = {}) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        // Posting before `pending.set` is fine: a response arrives as a later task, after this
        // function has run through.
        port.postMessage({ kind: 'req', id, method, params } satisfies BridgeRequest);
        const timer = setTimeout(() => {
          // Must go along with the rejection, or `pendingCount` would go on counting the call.
          pending.delete(id);
          reject(new BridgeError('TIMEOUT', `桥调用 ${method} 超过 ${timeoutMs}ms 未回应`));
        }, timeoutMs);
        pending.set(id, response => {
          clearTimeout(timer);
          pending.delete(id);
          // The message falls back with `||`, so an empty one is replaced too.
          if (response.ok) resolve(response.result as never);
          else
            reject(
              new BridgeError(response.error?.code ?? 'HOST_ERROR', response.error?.message || '桥调用失败'),
            );
        });
      }),
    onEvent(name, handler) {
      // Handlers are kept in a set: the same function added twice is called once, and one removal
      // ends both.
      const listening = handlers.get(name) ?? new Set();
      handlers.set(name, listening.add(handler));
      return () => void listening.delete(handler);
    },
    pendingCount: () => pending.size,
  };
}
