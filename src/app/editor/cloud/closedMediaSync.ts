/*
 * Feeds the remote media sync with unstored results of closed projects, each dressed up as a
 * content node, and stores them through the project's node work.
 */
import type { ContentNode } from '@/canvas/model/records';
import {
  fetchForClosedProject,
  type UnstoredMedium,
  unstoredMedia,
} from '@/generation/results/unstoredMedia';
import { currentProject } from '@/projects/open/openProject';
import { nodeWork } from '@/projects/services';
import { startRemoteMediaSync } from './remoteMediaSync';

const asNode = ({ nodeId, kind, url }: UnstoredMedium) =>
  ({ id: nodeId, type: 'UNIVERSAL', position: { x: 0, y: 0 }, data: { [kind]: url } }) as ContentNode;

/** Stores results of projects that aren't open, before their links expire. Answers how to stop. */
export function startClosedMediaSync(): () => void {
  // Asked anew each time, so a project that has been opened meanwhile is left out.
  const waiting = () => unstoredMedia.inClosedProjects(currentProject()?.id);
  return startRemoteMediaSync({
    nodes: async () => (await waiting()).map(asNode),
    isReadonly: () => false,
    async save(_, { image, video, audio }) {
      // A medium that is no longer listed counts as stored, which ends its retries.
      const medium = (await waiting()).find(({ url }) => [image, video, audio].includes(url));
      return !medium || fetchForClosedProject(medium, nodeWork);
    },
  });
}
