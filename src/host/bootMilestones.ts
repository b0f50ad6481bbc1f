import { mainLog } from './mainLog';

export type BootMilestone =
  'app-ready' | 'storage-config-loaded' | 'init-services' | 'window-created' | 'handlers-registered';

/** Logs that the start has come this far, with the time since the process began. */
export function markBootMilestone(name: BootMilestone): void {
  mainLog('info', 'boot', `${name} ${Math.round(performance.now())}ms`);
}
