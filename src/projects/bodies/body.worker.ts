import { errorMessage } from '@/common/errors';
import { openStudioDatabase } from '@/storage/database/connection';
import type { StudioDatabase } from '@/storage/database/schema';
import type { BodyReply, BodyRequest, BodyTask } from './bodyMessages';
import { putProject } from './putProject';

/** The items of the last record and those that have come since. */
let held = new Map<number, object>();
let connection: Promise<StudioDatabase> | undefined;

function openDatabase(): Promise<StudioDatabase> {
  const forget = () => {
    connection = undefined;
  };
  connection ??= openStudioDatabase(forget).catch(error => {
    forget();
    throw error;
  });
  return connection;
}

async function work({ projectId, record }: BodyTask): Promise<BodyReply> {
  const numbers = [...record.nodes, ...record.connections];
  held = new Map(numbers.map(number => [number, held.get(number) as object]));
  const take = (number: number) => held.get(number);
  const body = { ...record, nodes: record.nodes.map(take), connections: record.connections.map(take) };
  if (projectId === undefined) return { bytes: new TextEncoder().encode(JSON.stringify(body)) };
  await putProject(await openDatabase(), projectId, body);
  return {};
}

self.onmessage = async ({ data }: MessageEvent<BodyRequest>) => {
  if ('items' in data) {
    for (const [number, item] of data.items) held.set(number, item);
    return;
  }
  try {
    const reply = await work(data);
    self.postMessage(reply, { transfer: 'bytes' in reply && reply.bytes ? [reply.bytes.buffer] : [] });
  } catch (error) {
    const name = error instanceof Error ? error.name : 'Error';
    self.postMessage({ error: errorMessage(error), name } satisfies BodyReply);
  }
};
