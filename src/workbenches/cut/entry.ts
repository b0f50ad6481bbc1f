import { createLog } from '@/common/log';
import { orderBook } from '@/orders/services';
import { joinPendingWrites } from '@/projects/leaving/pendingWrites';
import { useOpenProject } from '@/projects/open/openProject';
import { hostedOverlay } from '../frame/hostedOverlay';
import type { WorkbenchEntry } from '../frame/records';

const log = createLog('lumaro');
const projectCuts = () => import('@/projects/cut/projectCuts');

/** Edits that the last session could not bring into their project any more follow once that has opened. */
function keepCutsOfOpened(): () => void {
  const settleMs = 3000;
  let timer: ReturnType<typeof setTimeout> | undefined;
  function keepSoon(projectId: string | undefined) {
    clearTimeout(timer);
    if (!projectId) return;
    const keep = async () => {
      await (await projectCuts()).keepCut(projectId);
      await (await import('@/projects/cut/freeIdleCuts')).freeIdleCuts();
    };
    timer = setTimeout(() => keep().catch(error => log.warn('剪辑稍后再保存:', error)), settleMs);
  }
  keepSoon(useOpenProject.getState().project?.id);
  const unsubscribe = useOpenProject.subscribe(({ project }, before) => {
    if (project?.id !== before.project?.id) keepSoon(project?.id);
  });
  const withdraw = joinPendingWrites(async () => {
    const id = useOpenProject.getState().project?.id;
    if (id) await (await projectCuts()).keepCut(id);
  });
  return () => {
    clearTimeout(timer);
    unsubscribe();
    withdraw();
  };
}

export const cutEntry: WorkbenchEntry = {
  startPage() {
    orderBook.registerKinds({
      'cut.captions': async () => (await import('./services/transcribe')).captionOrder,
    });
  },
  startCanvas: keepCutsOfOpened,
  overlays: [
    hostedOverlay({
      opensOn: 'orvex_open_cut',
      load: async () => (await import('./CutWorkbench')).CutWorkbench,
      // The cut belongs to the project and not to one version of its canvas: an import or export in it goes on.
      closesWith: 'project',
      holdsCanvas: true,
    }),
  ],
};
