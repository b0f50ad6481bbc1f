import type { ServerResponse } from 'node:http';
import { wait } from '@/common/async';
import { json, type SandboxReply } from './router';

/**
 * A way for a route to fail, as real services do. `POST /_sandbox/faults` sets one for paths that begin with `path`;
 * `times` requests meet it (all of them when it is missing).
 */
export interface Fault {
  path: string;
  kind:
    | 'status'
    | 'refuse'
    | 'hang'
    | 'drop-before-answer'
    | 'drop-after-accept'
    | 'drop-in-body'
    | 'nonsense';
  status?: number;
  body?: unknown;
  headers?: Record<string, string>;
  times?: number;
}

export function createFaults() {
  let faults: Fault[] = [];
  return {
    set(fault: Fault) {
      faults.push({ ...fault });
    },
    clear() {
      faults = [];
    },
    /** The fault that this request meets, if any; counts it. */
    take(path: string): Fault | undefined {
      const fault = faults.find(({ path: prefix, times }) => path.startsWith(prefix) && times !== 0);
      if (fault?.times !== undefined) fault.times--;
      return fault;
    },
  };
}

/** Plays a fault. `accept` runs the route first where the fault comes after the service has accepted the request. */
export async function playFault(
  fault: Fault,
  response: ServerResponse,
  accept: () => Promise<unknown>,
): Promise<SandboxReply | undefined> {
  switch (fault.kind) {
    case 'status':
      return json(fault.body ?? { error: { message: 'sandbox fault' } }, fault.status ?? 500, fault.headers);
    case 'nonsense':
      return { status: fault.status ?? 200, headers: { 'content-type': 'text/html' }, body: '<html>oops' };
    case 'refuse':
    case 'drop-before-answer':
      response.destroy();
      return undefined;
    case 'drop-after-accept':
      await accept();
      response.destroy();
      return undefined;
    case 'drop-in-body':
      response.writeHead(200, { 'content-type': 'application/json', 'content-length': '1000' });
      response.write('{"partial":');
      await wait(20);
      response.destroy();
      return undefined;
    case 'hang':
      return undefined;
  }
}
