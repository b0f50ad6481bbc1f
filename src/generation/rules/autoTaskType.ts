import type { TaskType } from '@/models/contract/taskTypes';
import { inferTaskType, type TaskTypeSituation } from './inferTaskType';

/** An unlocked task type follows the references; while nothing changes, the one that was picked by hand stays. */
export function shouldApplyAutoTaskType(change: {
  isSameSelection: boolean;
  contextChanged: boolean;
  backupPromotionDetected: boolean;
  tabLocked: boolean;
  lockJustReleased: boolean;
}): boolean {
  const { isSameSelection, contextChanged, backupPromotionDetected, tabLocked, lockJustReleased } = change;
  return !tabLocked && (!isSameSelection || contextChanged || backupPromotionDetected || lockJustReleased);
}

/** Kling 2.5 Turbo takes a last frame only from 1080P on. */
export const isFirstLastFrameBlocked = (modelId: string | undefined, resolution: string | undefined) =>
  modelId === 'kling-v2-5-turbo' && resolution === '720P';

export interface AutoTaskTypeSituation extends TaskTypeSituation {
  selectedNodeIds: readonly string[];
  /** The video resolution in video mode, else the image size. */
  currentResolution?: string;
  tabLocked: boolean;
  promotedBackupNodeIds?: readonly string[];
  focusCropCount?: number;
  mentionImageCount?: number;
}

export interface TaskTypeFollower {
  /** The task type that is to be active now. Ask after every change of the situation. */
  chooseAutoTaskType(situation: AutoTaskTypeSituation): TaskType | null;
  /** The next change leaves the task type alone: its references were chosen to suit it. */
  suppressOnce(): void;
}

/** Remembers what it last acted on, so that only a real change overrules the user's pick. */
export function createTaskTypeFollower(): TaskTypeFollower {
  let appliedSelection = '';
  let seen: { context: string; promoted: readonly string[]; tabLocked: boolean } | undefined;
  let isSuppressed = false;

  function follow(situation: AutoTaskTypeSituation): TaskType | null {
    const { mode, activeModel, taskType = null, selectedNodeIds, tabLocked } = situation;
    const { promotedBackupNodeIds: promoted = [], focusCropCount = 0, mentionImageCount = 0 } = situation;
    const context = `${mode}|${activeModel?.id ?? ''}`;
    const selection = `${[...selectedNodeIds].sort()}|crops:${focusCropCount}|mentions:${mentionImageCount}`;
    const applies = shouldApplyAutoTaskType({
      isSameSelection: selection === appliedSelection,
      contextChanged: context !== seen?.context,
      backupPromotionDetected: promoted.some(id => !seen?.promoted.includes(id)),
      tabLocked,
      lockJustReleased: !!seen?.tabLocked && !tabLocked,
    });
    seen = { context, promoted, tabLocked };
    const wasSuppressed = isSuppressed;
    isSuppressed = false;
    if (applies || wasSuppressed) appliedSelection = selection;
    // A task that the model can't do goes, even if it is locked.
    const isOffered = taskType !== null && !!activeModel?.capabilities?.includes(taskType);
    return (applies && !wasSuppressed) || (activeModel && !isOffered) ? inferTaskType(situation) : taskType;
  }

  return {
    chooseAutoTaskType(situation) {
      const taskType = follow(situation);
      const isBlocked = isFirstLastFrameBlocked(situation.activeModel?.id, situation.currentResolution);
      return isBlocked && taskType === 'FIRST_LAST_FRAME' ? 'IMG2VID' : taskType;
    },
    suppressOnce() {
      isSuppressed = true;
    },
  };
}
