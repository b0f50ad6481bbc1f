import type { MediaKind } from '@/canvas/model/originality/records';
import type { CanvasNodeData, NodeMode, PickedTask } from '@/canvas/model/records';
import type { TaskType } from '@/models/contract/taskTypes';
import type { CatalogModel } from '../catalogue/modelCatalog';
import { isFromWordsAlone } from '../rules/inferTaskType';
import { getPinnedTaskType } from '../rules/nodeModels';
import { inferTaskOf, listMissingInputs } from './lacks';

type Counts = Readonly<Record<MediaKind, number>>;

const totalOf = ({ image, video, audio }: Partial<Counts>) => (image ?? 0) + (video ?? 0) + (audio ?? 0);

/**
 * The task of a node's next run: the one that the user has picked, or else that of the last run, as long as it suits
 * the references. A reference that was connected since a run from words alone is meant to be used.
 */
export function taskOfNode(
  data: CanvasNodeData,
  model: CatalogModel | undefined,
  mode: NodeMode,
  counts: Counts,
): TaskType | null {
  const pinned = getPinnedTaskType(data);
  if (pinned || !model) return pinned ?? null;
  const { pickedTask, taskType: last } = data;
  const { image: images, video: videos, audio: audios } = counts;
  const inputs = { mode, modelId: model.id, counts: { images, videos, audios } };

  function suits({ taskType, references = 0, isLocked }: PickedTask): boolean {
    if (isLocked) return true;
    if (isFromWordsAlone(taskType)) return totalOf(counts) === references;
    return (
      listMissingInputs({ ...inputs, taskType: taskType as TaskType, hasPromptInput: true }).length === 0
    );
  }
  // From its words alone, another result would be paid for. Who takes references off by hand knows that.
  const hasLostReferences = data.isCopiedAlone && totalOf(counts) === 0 && !isFromWordsAlone(last);
  const kept = [pickedTask, last ? { taskType: last } : undefined].find(
    task =>
      task &&
      model.capabilities.some(offered => offered === task.taskType) &&
      (suits(task) || (hasLostReferences && task.taskType === last)),
  );
  return (kept?.taskType as TaskType | undefined) ?? inferTaskOf({ ...inputs, taskType: undefined });
}

/** The pick as its node keeps it. */
export const pickTask = (taskType: TaskType, counts: Partial<Counts>, isLocked: boolean): PickedTask => ({
  taskType,
  references: totalOf(counts),
  ...(isLocked && { isLocked }),
});
