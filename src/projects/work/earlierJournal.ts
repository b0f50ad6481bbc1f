import { isRecord } from '@/common/isRecord';
import { readJsonSetting, removeSetting, type SettingsKey, settingsKeys } from '@/common/settings';
import type { Persistence } from '@/storage/collections/databases';
import { type NodeWrite, nodeWrites } from './nodeWrites';
import type { WaitingOutcome } from './outcomeStore';

interface Entry {
  nodeId: string;
  projectId?: string;
  write: NodeWrite;
}

const read = (key: SettingsKey): unknown[] => readJsonSetting<unknown[]>(key, Array.isArray, []);

function missedWrite(entry: unknown): Entry[] {
  if (!isRecord(entry) || typeof entry.nodeId !== 'string' || !isRecord(entry.patch)) return [];
  const { nodeId, projectId, patch, savedAt } = entry;
  if (typeof savedAt !== 'number') return [];
  return [
    {
      nodeId,
      projectId: typeof projectId === 'string' ? projectId : undefined,
      write: { patch, startedAt: savedAt },
    },
  ];
}

/** A task whose id came while its project was closed. It names the node, or one of its slots ("<node id>-idx-<n>"). */
function awayTask(entry: unknown): Entry[] {
  if (!isRecord(entry) || typeof entry.nodeId !== 'string' || !isRecord(entry.task)) return [];
  const { nodeId: resultId, loadingStartedAt, task } = entry;
  const nodeId = resultId.replace(/-idx-.*$/s, '');
  const own = nodeId === resultId && { taskId: task.taskId, apiModel: task.model, generationTask: task };
  const patch = { [`generationTasks.${resultId}`]: task, ...own };
  return [
    { nodeId, write: { patch, startedAt: typeof loadingStartedAt === 'number' ? loadingStartedAt : 0 } },
  ];
}

/**
 * Earlier versions kept what closed projects had missed in the settings, with copies in a store of their own. That is
 * taken over once.
 */
export async function takeOverEarlierJournal(
  outcomes: Persistence<WaitingOutcome>,
  copies: Persistence<{ id: string }>,
): Promise<void> {
  const copied = await copies.loadAll();
  const results = [...copied, ...read(settingsKeys.missedWrites)]
    .flatMap(missedWrite)
    .sort((one, other) => one.write.startedAt - other.write.startedAt);
  // The latest entry of a node holds all of the earlier ones.
  const latest = new Map(results.map(entry => [`${entry.projectId ?? ''} ${entry.nodeId}`, entry]));
  // Some don't say when they came: how long they are kept counts from now on.
  let at = Date.now();
  for (const entry of [...read(settingsKeys.awayTasks).flatMap(awayTask), ...latest.values()]) {
    const { nodeId, projectId = '', write } = entry;
    await outcomes.put({
      // The id is the same again after a crash in between.
      id: JSON.stringify([projectId, nodeId, write.startedAt, ...Object.keys(write.patch)]),
      projectId,
      nodeId,
      kind: nodeWrites.name,
      outcome: write,
      at: at++,
    });
  }
  for (const { id } of copied) await copies.remove(id);
  for (const key of [settingsKeys.awayTasks, settingsKeys.missedWrites]) removeSetting(key);
}
