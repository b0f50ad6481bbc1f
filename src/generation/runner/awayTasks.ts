import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { settingsKeys } from '@/common/settings';
import { createSettingsList } from '@/storage/settingsList';
import type { GenerationTaskState } from '../records';

interface AwayTask {
  nodeId: string;
  /** Tells the run that has paid for the task from the node's later ones. */
  loadingStartedAt?: number;
  task: GenerationTaskState;
}

const maxEntries = 200;

const isAwayTask = (value: unknown): value is AwayTask =>
  isRecord(value) && typeof value.nodeId === 'string' && isRecord(value.task);

const list = createSettingsList(settingsKeys.awayTasks, isAwayTask);

const othersThan = (nodeId: string) => list.read().filter(entry => entry.nodeId !== nodeId);

/**
 * The tasks whose id came while their project was closed. Its file can't be written then, and the studio may end before
 * the project is opened again: this list is all that is left of the paid video.
 */
export const awayTasks = {
  keep(nodeId: string, { loadingStartedAt }: CanvasNodeData, task: GenerationTaskState): void {
    list.write([...othersThan(nodeId), { nodeId, loadingStartedAt, task }].slice(-maxEntries));
  },
  find: (nodeId: string, { loadingStartedAt }: CanvasNodeData): GenerationTaskState | undefined =>
    list.read().find(entry => entry.nodeId === nodeId && entry.loadingStartedAt === loadingStartedAt)?.task,
  forget(nodeId: string): void {
    if (list.read().some(entry => entry.nodeId === nodeId)) list.write(othersThan(nodeId));
  },
};
