import type { ProjectActions } from './actions';
import { projectActions } from './services';

/** The project actions. While somebody is logged in, the list of projects is mended in the background. */
export function useProjectActions(_options: { isSignedIn: boolean }): ProjectActions {
  return projectActions;
}
