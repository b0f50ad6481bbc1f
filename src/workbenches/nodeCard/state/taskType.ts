import { isEqual } from '@/canvas/model/plainValues';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { TaskChoice } from '@/console/references/selection/limits';
import { inferTaskOf, listMissingInputs } from '@/generation/launch/checkRun';
import { restoreSnapshotTaskType } from '@/generation/launch/generationSnapshot';
import type { TaskType } from '@/models/contract/taskTypes';
import type { CardEdits, CardNode, CardState } from '../records';

type TaskFacts = Pick<CardNode, 'mode' | 'model' | 'pinnedTaskType' | 'counts'>;
type TaskSituation = TaskFacts & Pick<CardEdits, 'manualTaskType' | 'taskTypeLocked'>;

export const taskInputsOf = ({ mode, model, counts }: TaskFacts, taskType: TaskType | null | undefined) => ({
  mode,
  modelId: model?.id ?? '',
  taskType,
  counts: { images: counts.image, videos: counts.video, audios: counts.audio },
});

/** In the words of the console's rules. */
export const taskChoiceOf = (
  card: Pick<CardState, 'mode' | 'model' | 'taskType' | 'taskTypeLocked'>,
): TaskChoice => ({
  activeMode: card.mode,
  selectedModelId: card.model?.id ?? '',
  activeTaskType: card.taskType,
  tabLocked: card.taskTypeLocked,
});

export const isFromWordsAlone = (taskType: TaskType | null | undefined): boolean =>
  taskType === 'TXT2IMG' || taskType === 'TXT2VID';

const ifOffered = ({ model }: TaskFacts, taskType: TaskType | null) =>
  model?.capabilities.find(offered => offered === taskType) ?? null;

export const effectiveTaskType = (card: TaskSituation): TaskType | null =>
  card.pinnedTaskType ??
  ifOffered(card, card.manualTaskType) ??
  inferTaskOf(taskInputsOf(card, card.manualTaskType));

/** The task of the node's last run, unless its references have been changed since to suit another one. */
export function initialManualTaskType(data: CanvasNodeData, node: TaskFacts): TaskType | null {
  const last = node.pinnedTaskType ? undefined : restoreSnapshotTaskType(data, node.model?.id ?? '');
  if (!last || (isFromWordsAlone(last) && node.counts.image > 0)) return null;
  return listMissingInputs({ ...taskInputsOf(node, last), hasPromptInput: true }).length === 0 ? last : null;
}

/** The manual task type after a change. A pick holds until the references change or the lock is released. */
export function followReferences(before: TaskSituation, now: TaskSituation): TaskType | null {
  const isFree = !now.pinnedTaskType && !now.taskTypeLocked;
  const follows = isFree && (before.taskTypeLocked || !isEqual(before.counts, now.counts));
  return ifOffered(now, follows ? inferTaskOf(taskInputsOf(now, now.manualTaskType)) : now.manualTaskType);
}

/** The task that one more image would lead to. */
export function taskTypeWithImage(card: TaskSituation): TaskType | null {
  const next = { ...card, counts: { ...card.counts, image: card.counts.image + 1 } };
  return effectiveTaskType({ ...next, manualTaskType: followReferences(card, next) });
}
