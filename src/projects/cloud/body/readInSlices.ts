import type { StudioProject } from '../../records';

type Lists = Pick<StudioProject, 'nodes' | 'connections'>;

export type BodySlice = Lists | { end: Omit<StudioProject, keyof Lists> | null };

/**
 * A body from the page's database, without holding up the page: taking thousands of nodes out in one piece lasts several
 * frames. Null when it can't be had this way.
 */
export function readInSlices(projectId: string): Promise<StudioProject | null> {
  const worker = new Worker(new URL('./read.worker.ts', import.meta.url), { type: 'module' });
  const { nodes, connections }: Lists = { nodes: [], connections: [] };
  return new Promise<StudioProject | null>(resolve => {
    worker.onerror = () => resolve(null);
    worker.onmessage = ({ data }: MessageEvent<BodySlice>) => {
      if ('end' in data) return resolve(data.end && { ...data.end, nodes, connections });
      nodes.push(...data.nodes);
      connections.push(...data.connections);
    };
    worker.postMessage(projectId);
  }).finally(() => worker.terminate());
}
