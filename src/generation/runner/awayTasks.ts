import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { settingsKeys } from '@/common/settings';
import { createSettingsList } from '@/storage/settingsList';
import type { GenerationTaskState } from '../records';
import { resolveActualResultId } from './resultIds';

interface AwayTask {
  /** Names a node, or one of its slots. */
  nodeId: string;
  /** Tells the run that has paid for the task from the node's later ones. */
  loadingStartedAt?: number;
  task: GenerationTaskState;
}

const maxEntries = 200;

const isAwayTask = (value: unknown): value is AwayTask =>
  isRecord(value) && typeof value.nodeId === 'string' && isRecord(value.task);

const list = createSettingsList(settingsKeys.awayTasks, isAwayTask);

const othersThan = (resultId: string) => list.read().filter(entry => entry.nodeId !== resultId);

/**
 * The tasks whose id came while their project was closed. Its file can't be written then, and the studio may end before
 * the project is opened again: this list is all that is left of the paid result.
 */
export const awayTasks = {
  keep(resultId: string, { loadingStartedAt }: CanvasNodeData, task: GenerationTaskState): void {
    list.write([...othersThan(resultId), { nodeId: resultId, loadingStartedAt, task }].slice(-maxEntries));
  },
  /** Those of a node and its slots, by result id. */
  find: (nodeId: string, { loadingStartedAt }: CanvasNodeData): [string, GenerationTaskState][] =>
    list
      .read()
      .filter(entry => resolveActualResultId(entry.nodeId) === nodeId)
      .filter(entry => entry.loadingStartedAt === loadingStartedAt)
      .map(entry => [entry.nodeId, entry.task]),
  forget(resultId: string): void {
    if (list.read().some(entry => entry.nodeId === resultId)) list.write(othersThan(resultId));
  },
};
