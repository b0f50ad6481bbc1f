import { onTestFinished } from 'vitest';
import { selectNodes, startSelectionRequests } from '@/canvas/model/commands/selectNodes';
import { emptyContent } from '@/canvas/model/documentStore';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNode } from '@/canvas/model/records';
import { onWindowEvent } from '@/common/windowEvents';
import { selectModel } from '@/console/model/modelState';
import { nodeIdsOf } from '@/console/references/selection/kinds';
import { settleReferences } from '@/console/references/settle';
import { useReferences } from '@/console/references/store';
import { startConsole } from '@/console/start';
import { useConsole } from '@/console/store';
import type { LibraryItem } from '@/storage/library/records';
import { node } from './canvas';

export const picture = (id: string, more = {}) => node(id, { image: `asset://${id}`, ...more });
export const media = [picture('a'), picture('b'), picture('c'), node('film', { video: 'asset://film' })];
export const cat = { id: 'cat', name: '猫', type: 'image', url: 'asset://cat' } as LibraryItem;

let stops: (() => void)[] = [];

/** The user leaves the project, and the console with it. */
export function leaveConsole(): void {
  for (const stop of stops.splice(0)) stop();
}

/** The console of a project with these nodes, in place of the one before. Answers what the user is told. */
export function openConsole(nodes: CanvasNode[] = media, modelId?: string): string[] {
  leaveConsole();
  onTestFinished(leaveConsole);
  const toasts: string[] = [];
  openDocument.change({ ...emptyContent, nodes });
  stops = [
    startSelectionRequests(),
    startConsole(),
    onWindowEvent('global-toast', ({ message }) => toasts.push(message)),
  ];
  if (modelId) selectModel(modelId);
  settleReferences();
  return toasts;
}

/** The task, and the references that go along or wait in the pool. */
export function shown() {
  settleReferences();
  const { statusBarItems, backupItems } = useReferences.getState();
  return {
    task: useConsole.getState().taskType,
    active: nodeIdsOf(statusBarItems),
    pool: nodeIdsOf(backupItems),
  };
}

export function select(...ids: string[]) {
  selectNodes(ids, { exactOrder: true });
  return shown();
}
