import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly, peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { toast } from '@/kit/dialogs/toast';
import { getNodeWorkDB, storePersistence } from '@/storage/collections/databases';
import { currentProject, useOpenProject } from '../open/openProject';
import type { SaveCurrentProject } from '../saving/saveCurrentProject';
import { createNodeWork } from './createNodeWork';
import { createOutcomeStore, type WaitingOutcome } from './outcomeStore';

const saveDelayMs = 100;

function onProjectChange(listener: () => void): () => void {
  const stops = [
    subscribeToReadonly(listener),
    useOpenProject.subscribe((now, before) => {
      // The same project may have been loaded anew.
      const isLoaded = before.isOpening && !now.isOpening;
      if (isLoaded || now.project?.id !== before.project?.id) listener();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** The page's node work: its document, its database, and word from and to the other windows. */
export function createPageNodeWork(save: SaveCurrentProject) {
  const channel = new BroadcastChannel('tavrel-node-work');
  let saving: ReturnType<typeof setTimeout> | undefined;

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
      persistence: storePersistence<WaitingOutcome>(getNodeWorkDB, 'outcomes'),
      announce: projectId => channel.postMessage(projectId),
      onFailure: () =>
        toast.error('刚完成的结果还没有存下来。请检查磁盘空间，存好之前不要关闭窗口。', 10_000),
    }),
    saveSoon() {
      saving ??= setTimeout(() => {
        saving = undefined;
        if (currentProject() && !peekCanvasReadonly()) void save({ updateProjectListState: false });
      }, saveDelayMs);
    },
    locks: globalThis.navigator?.locks,
  });
}
