import { clearProjectUnsynced } from '@/storage/projects/unsyncedMarks';
import { exportProjectJson } from './bodies/exportJson';
import { createProjectLoader } from './loadProject';
import { createProjectSaver, type ProjectPlaces } from './saveProject';

/** Where project bodies are kept: this device, and from there a file each or the account's cloud. */
export function createProjectManager(places: ProjectPlaces) {
  const saver = createProjectSaver(places);
  const loader = createProjectLoader({ ...places, ...saver });
  return {
    ...saver,
    ...loader,
    /** An abandoned project, which never came to be, goes from this device also when the cloud can't be asked. */
    async deleteProject(projectId: string, { isAbandoned = false } = {}) {
      await places.mirror.deleteProjectMirror(projectId).catch(error => {
        if (!isAbandoned) throw error;
      });
      await places.bodies.remove(projectId);
      clearProjectUnsynced(projectId);
    },
    /** The project as one JSON text. */
    async exportProject(projectId: string) {
      const project = await loader.loadProject(projectId);
      if (!project) throw new Error('Project not found');
      return exportProjectJson(project);
    },
  };
}

export type ProjectManager = ReturnType<typeof createProjectManager>;
