/*
 * Connects node work to one browser page: the open document, the database, the current project and
 * the other windows. Outcomes are read through a store that first takes over older waiting rows.
 * Three sources of change, namely write access, the account key and the open project, are joined
 * into one signal. Project ids travel between windows over a broadcast channel.
 */
import { onAccountKey } from '@/account/apiConfig';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly, peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { createLog } from '@/common/log';
import { together } from '@/common/together';
import { toast } from '@/kit/dialogs/toast';
import { getNodeWorkDB, type Persistence, storePersistence } from '@/storage/collections/databases';
import { currentProject, useOpenProject } from '../open/openProject';
import { createNodeWork } from './createNodeWork';
import { takeOverEarlierJournal } from './earlierJournal';
import { createOutcomeStore, type WaitingOutcome } from './outcomeStore';

const log = createLog('nodeWork');

/** The outcomes that wait for their nodes, also those that earlier versions have left waiting. */
function openOutcomes(): Persistence<WaitingOutcome> | null {
  // When either store can't be had the answer is null, which the outcome store accepts as its
  // persistence.
  const outcomes = storePersistence<WaitingOutcome>(getNodeWorkDB, 'outcomes');
  const copies = storePersistence<{ id: string }>(getNodeWorkDB, 'missedWrites');
  // Shared by all calls of loadAll, so callers at the same time wait for one takeover instead of
  // starting two.
  let takingOver: Promise<void> | undefined;
  return (
    outcomes &&
    copies && {
      ...outcomes,
      async loadAll() {
        takingOver ??= takeOverEarlierJournal(outcomes, copies).catch(error => {
          // Cleared so that the next loadAll tries again. The error ends here, and the rows
          // already in outcomes still load.
          takingOver = undefined;
          log.warn('旧版等待中的结果暂时没有接管，下次再试', error);
        });
        await takingOver;
        return outcomes.loadAll();
      },
    }
  );
}

function onProjectChange(listener: () => void): () => void {
  return together(
    subscribeToReadonly(listener),
    // Tasks wait for the account that has ordered them.
    onAccountKey(listener),
    useOpenProject.subscribe((now, before) => {
      // The same project may have been loaded anew.
      const isLoaded = before.isOpening && !now.isOpening;
      // An id that turns undefined counts as a change too, so listeners also hear when no project
      // is left.
      if (isLoaded || now.project?.id !== before.project?.id) listener();
    }),
  );
}

/** The page's node work: its document, its database, and word from and to the other windows. */
export function createPageNodeWork(saveSoon: () => void) {
  // A channel object doesn't hear its own messages, so sending and listening on the same one
  // brings only the news of others.
  const channel = new BroadcastChannel('tavrel-node-work');

  return createNodeWork({
    document: openDocument,
    projectId: () => currentProject()?.id,
    isReadonly: peekCanvasReadonly,
    refusesEdits: isCanvasReadonly,
    onProjectChange,
    onNews(listener) {
      const hear = ({ data }: MessageEvent<string>) => listener(data);
      channel.addEventListener('message', hear);
      return () => channel.removeEventListener('message', hear);
    },
    store: createOutcomeStore({
      persistence: openOutcomes(),
      announce: projectId => channel.postMessage(projectId),
      onFailure: () =>
        toast.error('刚完成的结果暂时无法保存。请清理磁盘空间，保存之前不要关闭窗口。', 10_000),
    }),
    saveSoon,
    locks: globalThis.navigator?.locks,
    moves: new BroadcastChannel('tavrel-moved-nodes'),
  });
}
