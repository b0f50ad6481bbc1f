import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { currentProject } from '@/projects/open/openProject';
import { getCatalogModel } from '../catalogue/modelCatalog';
import type { RunNodeData } from '../records';
import { approveRun, refuseMissingInputs, settleTaskType } from './checkRun';
import { composeRun } from './composeRun';
import { onGenerateBatch, outputCountOf } from './generateBatch';
import { hasJimengSession, isJimengWebRun } from './jimengAutomation';
import { checkRunPromptPresence } from './promptPresence';
import type { RunInput } from './runInput';
import { buildRunNodeData } from './runRecord';
import { type StartedRun, startRun } from './startRun';

/** A second press while the first is being measured or confirmed would pay twice. */
let isPreparing = false;

/** The record of the run that the console shows; nothing when it can't run, which the user is told. */
function prepareRecord(input: RunInput): { record: RunNodeData; sourceIds: string[] } | undefined {
  const { nodes } = openDocument;
  const { config, selectedModelId, activeTaskType } = input;
  const run = {
    ...composeRun(input, nodes),
    modelName: getCatalogModel(selectedModelId)?.name ?? selectedModelId,
  };
  if (!checkRunPromptPresence({ ...run, sunoMode: config.sunoMode })) return undefined;

  const asShown = buildRunNodeData({ ...run, effectiveTaskType: activeTaskType ?? undefined }, nodes);
  const task = !refuseMissingInputs(asShown, config) && settleTaskType(asShown, config);
  if (!task) return undefined;
  const record = buildRunNodeData({ ...run, ...task }, nodes);
  // Mentioned pictures may have turned it into another task, with limits of its own.
  if (refuseMissingInputs(record, config) || (isJimengWebRun(record) && !hasJimengSession()))
    return undefined;
  return { record, sourceIds: run.sourceIds };
}

/**
 * The console's run button. Answers once the result nodes are on the canvas and their tasks have started; nothing when
 * the run was refused or the user called it off.
 */
export async function handleRun(input: RunInput): Promise<StartedRun | undefined> {
  if (isPreparing || isCanvasReadonly()) return undefined;
  const prepared = prepareRecord(input);
  if (!prepared) return undefined;
  const { record, sourceIds } = prepared;
  const count = outputCountOf(record);
  const projectId = currentProject()?.id;
  isPreparing = true;
  try {
    if (!(await approveRun(record, count, input.confirmVideoCount))) return undefined;
  } finally {
    isPreparing = false;
  }
  if (currentProject()?.id !== projectId) return undefined;
  const batches = onGenerateBatch(sourceIds, count, record);
  return batches.length > 0 ? startRun(batches, record) : undefined;
}
