import { updateNodeData } from '@/projects/services';
import type { BatchResult, RunNodeData } from '../records';
import { dispatchBatchRuns } from '../services';
import { isJimengWebRun, runJimengAutomation } from './jimengAutomation';

/** A run whose nodes are on the canvas and whose tasks are under way. */
export interface StartedRun {
  resultIds: string[];
  /** Never rejects: each failure stands on its node. */
  finished: Promise<unknown>;
}

export function startRun(batchResults: BatchResult[], record: RunNodeData): StartedRun {
  const resultIds = batchResults.flatMap(batch => batch.resultIds);
  const finished = isJimengWebRun(record)
    ? runJimengAutomation(record, resultIds, updateNodeData)
    : dispatchBatchRuns({
        batchResults,
        nodeData: record,
        mode: record.mode,
        allRefImages: record.apiRefImages ?? [],
        effectiveTaskType: record.taskType,
      });
  return { resultIds, finished };
}
