import { neighbours } from './neighbours';

/** Starts the clock of something that the user does in the home; the answer reports how it ended. */
export function trackHomeOperation(op: 'project_open' | 'project_create') {
  const startedAt = Date.now();
  return (status: 'success' | 'failed', errorCode?: string): void =>
    neighbours.trackFeatureOperation({
      featureKey: 'home.projects',
      op,
      status,
      startedAt,
      ...(errorCode && { errorCode }),
    });
}
