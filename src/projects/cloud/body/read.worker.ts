/*
 * Reads a project's body in a worker and posts its nodes and connections in slices, then the other
 * fields as `end`, which completes the answer.
 */
import { openStudioDatabase } from '@/storage/database/connection';
import { readStoredBody } from '../../bodies/storedBody';
import type { BodySlice } from './readInSlices';

const sliceLength = 200;
const send = (slice: BodySlice) => self.postMessage(slice);

self.onmessage = async ({ data: projectId }: MessageEvent<string>) => {
  try {
    const body = readStoredBody(await (await openStudioDatabase(() => {})).get('projects', projectId));
    if (!body) return send({ end: null });
    const { nodes, connections, ...end } = body;
    // The longer list sets the count: 450 nodes and 30 connections make three slices, the last two
    // without connections.
    for (let at = 0; at < Math.max(nodes.length, connections.length); at += sliceLength) {
      send({
        nodes: nodes.slice(at, at + sliceLength),
        connections: connections.slice(at, at + sliceLength),
      });
    }
    send({ end });
  } catch {
    // Null discards slices already sent, so half a project never passes for a whole one.
    send({ end: null });
  }
};
