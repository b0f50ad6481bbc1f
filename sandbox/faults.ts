import type { ServerResponse } from 'node:http';
import { wait } from '@/common/async';
import { json, type SandboxReply } from './router';

interface FaultTarget {
  /** The fault meets paths that begin with this. */
  path: string;
  /** Paths that begin with this never meet the fault. */
  except?: string;
  /** The fault meets requests of this method only. */
  method?: 'GET' | 'POST';
  /** How many requests meet it; all of them when it is missing. */
  times?: number;
}

/** Plays when the request arrives, before, while or after the service works on it. */
export interface RequestFault extends FaultTarget {
  kind:
    | 'status'
    /** The connection ends before the request was read. */
    | 'refuse'
    | 'hang'
    | 'drop-before-answer'
    /** The connection ends after the first piece of the request's body. */
    | 'drop-in-upload'
    | 'drop-after-accept'
    | 'reset-after-accept'
    /** The request is accepted, and answered with the fault's status and headers: a time-out, a redirect. */
    | 'status-after-accept'
    | 'drop-in-headers'
    | 'drop-in-body'
    /** The answer is whole by its headers, and ends in the middle of its body. */
    | 'cut-body'
    /** A streamed answer begins, and the connection ends after some of it. */
    | 'cut-stream'
    /** A streamed answer begins, and never goes on. */
    | 'stall'
    | 'nonsense';
  /** A request that hangs is accepted after this long; never when it is missing. */
  seconds?: number;
  status?: number;
  body?: unknown;
  headers?: Record<string, string>;
}

/** Plays in a task that the request has started. */
export interface TaskFault extends FaultTarget {
  kind: 'task-fails' | 'task-never-ends';
  /** The upstream's words. */
  message?: string;
}

/** A text model answers these words, and takes this long over them. */
export interface SpokenFault extends FaultTarget {
  kind: 'says';
  text: string;
  seconds?: number;
}

/** Sets the number of faces that are found in a film. */
export interface FacesFault extends FaultTarget {
  kind: 'faces';
  count: number;
}

/** A way for a route to fail, as real services do. `POST /_sandbox/faults` sets one. */
export type Fault = RequestFault | TaskFault | SpokenFault | FacesFault;

const isTaskFault = (fault: Fault): fault is TaskFault => fault.kind.startsWith('task-');
const isSpoken = (fault: Fault): fault is SpokenFault => fault.kind === 'says';
const isOfFaces = (fault: Fault): fault is FacesFault => fault.kind === 'faces';
const isOfRequest = (fault: Fault): fault is RequestFault =>
  !isTaskFault(fault) && !isSpoken(fault) && !isOfFaces(fault);

export function createFaults() {
  let faults: Fault[] = [];
  function take<Kind extends Fault>(
    path: string,
    isKind: (fault: Fault) => fault is Kind,
    asked?: string,
  ): Kind | undefined {
    const fault = faults
      .filter(isKind)
      .filter(({ except, method }) => !(except && path.startsWith(except)) && (!method || method === asked))
      .find(({ path: prefix, times }) => path.startsWith(prefix) && times !== 0);
    if (fault?.times !== undefined) fault.times--;
    return fault;
  }
  return {
    set(fault: Fault) {
      faults.push({ ...fault });
    },
    clear() {
      faults = [];
    },
    /** The fault that this request meets, if any; counts it. */
    takeForRequest: (path: string, method?: string) => take(path, isOfRequest, method),
    /** The fault of the task that a request to this path starts, if any; counts it. */
    takeForTask: (path: string) => take(path, isTaskFault),
    /** The answer that a text model was told to give to a question on this path, if any; counts it. */
    takeSpoken: (path: string) => take(path, isSpoken),
    takeFaces: (path: string) => take(path, isOfFaces),
  };
}

export type Faults = ReturnType<typeof createFaults>;

/** The first pieces of a streamed answer; `end` says what comes of the rest. */
async function* beginningOf<Piece>(pieces: AsyncIterable<Piece>, end: () => Promise<never>) {
  let left = 12;
  for await (const piece of pieces) {
    if (left-- === 0) await end();
    yield piece;
  }
}

const neverGoOn = () => new Promise<never>(() => {});

async function breakOff(): Promise<never> {
  await wait(20);
  throw new Error('the connection breaks');
}

/** The first half of a body that was promised whole. */
async function* halfOf(body: SandboxReply['body'], promised: number) {
  if (typeof body === 'string' || body instanceof Uint8Array) {
    const bytes = Buffer.from(body);
    yield bytes.subarray(0, bytes.length / 2);
  } else {
    let sent = 0;
    for await (const piece of body ?? []) {
      yield piece;
      sent += piece.length;
      if (sent >= promised / 2) break;
    }
  }
  await breakOff();
}

/** Plays a fault. `accept` runs the route first where the fault comes after the service has accepted the request. */
export async function playFault(
  fault: RequestFault,
  response: ServerResponse,
  accept: () => Promise<SandboxReply | undefined>,
): Promise<SandboxReply | undefined> {
  switch (fault.kind) {
    case 'status':
      return json(fault.body ?? { error: { message: 'sandbox fault' } }, fault.status ?? 500, fault.headers);
    case 'nonsense':
      return { status: fault.status ?? 200, headers: { 'content-type': 'text/html' }, body: '<html>oops' };
    case 'refuse':
    case 'drop-in-upload':
    case 'drop-before-answer':
      response.destroy();
      return undefined;
    case 'drop-after-accept':
      await accept();
      response.destroy();
      return undefined;
    case 'reset-after-accept':
      await accept();
      response.socket?.resetAndDestroy();
      return undefined;
    case 'status-after-accept':
      await accept();
      return playFault({ ...fault, kind: 'status' }, response, accept);
    case 'drop-in-headers':
      await accept();
      response.socket?.end('HTTP/1.1 200 OK\r\ncontent-ty');
      return undefined;
    case 'drop-in-body':
      await accept();
      response.writeHead(200, { 'content-type': 'application/json', 'content-length': '1000' });
      response.write('{"partial":');
      await wait(20);
      response.destroy();
      return undefined;
    case 'cut-body': {
      const reply = await accept();
      const whole = typeof reply?.body === 'object' && 'length' in reply.body ? reply.body.length : 0;
      const promised = Number(reply?.headers?.['content-length']) || whole;
      const headers = { ...reply?.headers, ...(promised && { 'content-length': String(promised) }) };
      return { ...reply, headers, body: halfOf(reply?.body, promised) };
    }
    case 'cut-stream':
    case 'stall': {
      const reply = await accept();
      const { body } = reply ?? {};
      const isStream = typeof body === 'object' && Symbol.asyncIterator in body;
      const end = fault.kind === 'stall' ? neverGoOn : breakOff;
      return isStream ? { ...reply, body: beginningOf(body, end) } : reply;
    }
    case 'hang':
      if (fault.seconds === undefined) return undefined;
      await wait(fault.seconds * 1000);
      return accept();
  }
}
