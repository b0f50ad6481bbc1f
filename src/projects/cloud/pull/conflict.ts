import { handNodeCachesTo } from '@/canvas/model/nodeCaches';
import type { SyncSession } from '../session';
import { pullIntoLinked } from './linkedPull';
import { completeCopy, copyLocalVersion } from './localCopies';

/** Has the user settle a project that was changed here and elsewhere. Whatever the answer, both versions stay. */
export function createConflicts(session: SyncSession) {
  const { marks, toast, editor, local } = session;
  /** The copies that hold their local versions, while they open anew to load the cloud's. */
  const backedUp = new Map<string, string>();

  function putOff(id: string, reason?: string) {
    if (reason) toast.error(reason);
    marks.markProjectSyncDeferred(id);
    session.setStatus(id, { status: 'conflict' });
  }

  async function reload(id: string, cloudId: string, openNow: boolean) {
    const copy = await copyLocalVersion(session, id);
    if (!copy) return putOff(id, '本机版本备份失败，未加载最新版本');
    const before = await session.links.get(id);
    if (openNow) {
      backedUp.set(id, copy.id);
      await editor.openProject(id).finally(() => backedUp.delete(id));
    } else await pullIntoLinked(session, id, cloudId);
    // Last, since the page has one toast and this is what the user must know.
    const kept = `本机版本已备份为「${copy.name}」`;
    if ((await session.links.get(id))?.rev === before?.rev) putOff(id, `云端版本加载失败，${kept}`);
    else toast.success(kept, 6000);
  }

  async function fork(id: string, cloudId: string, openNow: boolean) {
    const makeCopy = () => copyLocalVersion(session, id, name => `${name}（副本）`);
    async function goOnInCopy() {
      const copy = await makeCopy();
      if (copy) handNodeCachesTo(copy.id);
      return copy && editor.openProject(copy.id);
    }
    if (!(await (openNow ? editor.covered(goOnInCopy) : makeCopy()))) {
      return putOff(id, '另存为副本失败，已留在本机版本');
    }
    const pull = () => pullIntoLinked(session, id, cloudId);
    // The project's lock has left with its canvas.
    const pulled = await (openNow ? local.withLock(id, pull) : pull());
    if (pulled?.ok !== false) toast.success('本机版本已另存为副本', 6000);
  }

  /** The caller holds the project's lock. `openNow`: it is on the canvas, and no open is under way. */
  const ask = (id: string, cloudId: string, openNow: boolean) =>
    session.holdPushes(id, async () => {
      marks.clearProjectSyncDeferred(id);
      const choice = await session.choose();
      if (!session.isRunning()) return;
      if (choice === 'defer') return putOff(id);
      const reloadNow = () => reload(id, cloudId, openNow);
      await session.hold(id, () => {
        if (choice !== 'reload') return fork(id, cloudId, openNow);
        return openNow ? editor.covered(reloadNow) : reloadNow();
      });
    });

  return {
    ask,
    isBackedUp: (id: string) => backedUp.has(id),
    /** The canvas is about to give way. */
    async completeCopy(id: string): Promise<void> {
      const copyId = backedUp.get(id);
      if (copyId) await completeCopy(session, id, copyId);
    },

    /** For the project on this window's canvas; any other one is asked about when it opens. */
    async askForOpenProject(id: string): Promise<void> {
      const link = await session.ownLink(id);
      if (!link) marks.clearProjectSyncDeferred(id);
      else if (!session.isBusy(id) && editor.canvasOf(id)) await ask(id, link.cloudId, true);
    },
  };
}

export type Conflicts = ReturnType<typeof createConflicts>;
