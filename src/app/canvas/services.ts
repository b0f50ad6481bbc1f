import { openDocument } from '@/canvas/model/openDocument';
import { currentProject, useOpenProject } from '@/projects/open/openProject';
import { saveCurrentProject } from '@/projects/services';
import { startAutosave } from './autosave';
import { startViewportPersistence } from './viewportPersistence';

/** Two services that accompany the open project. Both rest while the home shows, and live as long as the page. */
export const autosave = startAutosave({
  document: openDocument,
  openProject: useOpenProject,
  save: saveCurrentProject,
});

export const viewports = startViewportPersistence({
  document: openDocument,
  currentProjectId: () => currentProject()?.id,
});
