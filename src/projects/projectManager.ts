import { clearProjectUnsynced } from '@/storage/projects/unsyncedMarks';
import { exportProjectJson } from './bodies/exportJson';
import { createProjectLoader, type ProjectLoader } from './loadProject';
import { createProjectSaver, type ProjectPlaces, type ProjectSaver } from './saveProject';

/** Where project bodies are kept: this device, and from there a file each or the account's cloud. */
export interface ProjectManager extends ProjectSaver, ProjectLoader {
  /** An abandoned project, which never came to be, goes from this device also when the cloud can't be asked. */
  deleteProject(projectId: string, options?: { isAbandoned?: boolean }): Promise<void>;
  /** The project as one JSON text. */
  exportProject(projectId: string): Promise<string>;
}

export function createProjectManager(places: ProjectPlaces): ProjectManager {
  const saver = createProjectSaver(places);
  const loader = createProjectLoader({ ...places, ...saver });
  return {
    ...saver,
    ...loader,
    async deleteProject(projectId, { isAbandoned = false } = {}) {
      await places.mirror.deleteProjectMirror(projectId).catch(error => {
        if (!isAbandoned) throw error;
      });
      await places.bodies.remove(projectId);
      clearProjectUnsynced(projectId);
    },
    async exportProject(projectId) {
      const project = await loader.loadProject(projectId);
      if (!project) throw new Error('Project not found');
      return exportProjectJson(project);
    },
  };
}
