import { createSerialQueue } from '@/common/async';
import { createLog } from '@/common/log';
import { yieldToPage } from '@/common/yieldToPage';
import type { DatabaseManager } from '@/storage/database/databaseManager';
import type { StudioProject } from '../records';
import type { BodyReply, BodyRequest, BodyTask, NumberedItems } from './bodyMessages';
import { putProject } from './putProject';

const log = createLog('projects');
const sliceLength = 100;

interface Options extends Pick<DatabaseManager, 'getDB'> {
  startWorker?(): Worker;
}

const startBodyWorker = () => new Worker(new URL('./body.worker.ts', import.meta.url), { type: 'module' });

/**
 * Writes project bodies without holding up the page. Copying thousands of nodes into the database, or into a text, takes
 * longer than a frame; so a worker does that, and the page sends it only the nodes that it doesn't have yet, in slices.
 */
export function createBodyWriter({ getDB, startWorker = startBodyWorker }: Options) {
  const inTurn = createSerialQueue();
  const numbers = new WeakMap<object, number>();
  let lastNumber = 0;
  let worker: Worker | undefined;
  let isGivenUp = false;
  /** The items that the worker has, from the last task. */
  let sent = new Set<number>();

  const post = (request: BodyRequest) => worker?.postMessage(request);

  async function send(items: readonly object[]): Promise<number[]> {
    const places: number[] = [];
    let slice: NumberedItems = [];
    for (const item of items) {
      const number = numbers.get(item) ?? ++lastNumber;
      numbers.set(item, number);
      places.push(number);
      if (sent.has(number)) continue;
      sent.add(number);
      slice.push([number, item]);
      if (slice.length < sliceLength) continue;
      post({ items: slice });
      slice = [];
      await yieldToPage();
    }
    if (slice.length > 0) post({ items: slice });
    return places;
  }

  function run(task: BodyTask): Promise<BodyReply> {
    return new Promise((resolve, reject) => {
      if (!worker) return reject(new Error('worker has ended'));
      worker.onmessage = ({ data }: MessageEvent<BodyReply>) => resolve(data);
      worker.onerror = event => reject(new Error(event.message || 'worker failed'));
      post(task);
    });
  }

  /** The worker's answer; nothing when there is no worker that could give one. */
  async function runInWorker(record: StudioProject, projectId?: string): Promise<BodyReply | undefined> {
    if (isGivenUp) return undefined;
    try {
      worker ??= startWorker();
      const nodes = await send(record.nodes);
      const connections = await send(record.connections);
      const reply = await run({ projectId, record: { ...record, nodes, connections } });
      sent = new Set([...nodes, ...connections]);
      return reply;
    } catch (error) {
      log.warn('项目写入线程不可用，改由页面写入:', error);
      isGivenUp = true;
      worker?.terminate();
      worker = undefined;
      return undefined;
    }
  }

  return {
    store: (projectId: string, record: StudioProject) =>
      inTurn('body', async () => {
        // Finds a damaged or newer database, and takes back what was saved of a damaged one.
        const database = await getDB();
        const reply = await runInWorker(record, projectId);
        if (!reply) return putProject(database, projectId, record);
        if ('error' in reply) throw Object.assign(new Error(reply.error), { name: reply.name });
      }),
    /** After every write that was asked for before. */
    remove: (projectId: string) => inTurn('body', async () => (await getDB()).delete('projects', projectId)),
    /** The record's JSON text as UTF-8. */
    encode: (record: StudioProject) =>
      inTurn('body', async (): Promise<Uint8Array> => {
        const reply = await runInWorker(record);
        const bytes = reply && 'bytes' in reply ? reply.bytes : undefined;
        return bytes ?? new TextEncoder().encode(JSON.stringify(record));
      }),
  };
}

export type BodyWriter = ReturnType<typeof createBodyWriter>;
