/*
 * Binds each media clean-up and trash channel straight to a function of `gc`, then has the install
 * record touched without waiting for the outcome.
 */
import type { ChannelRegistry } from '../../channels';
import type { MediaGc } from './mediaGc';

export function registerMediaGcHandlers(channels: ChannelRegistry, gc: MediaGc): void {
  channels.handle('mediaGcNotePage', gc.notePage);
  channels.handle('mediaGcPlan', gc.plan);
  channels.handle('mediaGcSweep', gc.sweep);
  channels.handle('mediaTrashList', gc.list);
  channels.handle('mediaTrashRestore', gc.restore);
  channels.handle('mediaTrashPurge', gc.purge);
  void gc.touchInstallRecord();
}
