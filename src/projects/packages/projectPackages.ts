import type { CanvasNode } from '@/canvas/model/records';
import { createBlobSink } from '@/storage/media/download/pieceSink';
import type { ProjectLoader } from '../loadProject';
import type { StudioProject } from '../records';
import type { AssetStore } from './importAssets';
import { migrateNodesAcrossProjects } from './migrateNodes';
import { packageExtension, packageMimeType } from './records';

interface Collaborators extends Pick<ProjectLoader, 'loadProject'> {
  assets: AssetStore;
}

/**
 * Projects as files that can be taken to another device, media included. The code for archives loads with the first of
 * them: most starts need none.
 */
export function createProjectPackages({ loadProject, assets }: Collaborators) {
  /** Streams the package, of the stored project or the given one. Answers the addresses that could not be packed. */
  async function write(projectId: string, output: WritableStream<Uint8Array>, unsaved?: StudioProject) {
    const project = unsaved ?? (await loadProject(projectId));
    if (!project) throw new Error('Project not found');
    const { writeProjectPackage } = await import('./exportPackage');
    return { skippedAssets: await writeProjectPackage(project, output) };
  }

  return {
    writeProjectPackage: write,
    async exportProjectPackage(projectId: string, unsaved?: StudioProject) {
      const sink = createBlobSink(packageMimeType);
      const { skippedAssets } = await write(projectId, sink.writable, unsaved);
      return { blob: sink.blob(), fileExtension: packageExtension, skippedAssets };
    },
    async importProjectPackage(file: Blob) {
      const { readProjectPackage } = await import('./importPackage');
      return readProjectPackage(file, assets);
    },
    migrateNodesAcrossProjects: (nodes: readonly CanvasNode[]) => migrateNodesAcrossProjects(nodes, assets),
  };
}

export type ProjectPackages = ReturnType<typeof createProjectPackages>;
