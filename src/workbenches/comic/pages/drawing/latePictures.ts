import { fetchForClosedProject, unstoredMedia } from '@/generation/results/unstoredMedia';
import { currentProject } from '@/projects/open/openProject';
import { nodeWork } from '@/projects/services';

const retryMs = 60_000;
const triedAt = new Map<string, number>();

/**
 * Stores the pictures of a comic in the open project that couldn't be fetched when they were drawn. Only those that were
 * ordered here: a project from elsewhere may name any address. While the project is closed, the studio sees to it.
 */
export async function fetchLatePictures(nodeId: string): Promise<void> {
  const projectId = currentProject()?.id;
  const waiting = (await unstoredMedia.inClosedProjects(undefined)).filter(
    medium => medium.nodeId === nodeId && medium.projectId === projectId,
  );
  for (const medium of waiting) {
    if (Date.now() - (triedAt.get(medium.url) ?? 0) < retryMs) continue;
    triedAt.set(medium.url, Date.now());
    await fetchForClosedProject(medium, nodeWork);
  }
}
