import type { ProjectActions, SaveCurrentProject } from './actions';
import type { ProjectManager } from './projectManager';

/** The signatures stand; the work behind them follows. */
function pending<Service extends object>(name: string): Service {
  return new Proxy({} as Service, {
    get(_, member) {
      throw new Error(`${name}.${String(member)} is not built yet`);
    },
  });
}

export const projectManager: ProjectManager = pending('projectManager');
export const projectActions: ProjectActions = pending('projectActions');
export const saveCurrentProject: SaveCurrentProject = async () => {
  throw new Error('saveCurrentProject is not built yet');
};
