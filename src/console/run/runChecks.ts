import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import type { MentionedAsset } from '@/canvas/model/mentions/records';
import type { RunEvaluation } from '@/generation/checks/validateRunInputs';
import { evaluateInputs } from '@/generation/plan/lacks';
import { hasPromptDecorations } from '@/generation/prompt/stylePrompt';
import { takesStoryboard } from '@/generation/rules/modelParams';
import { getModelTaskTypeLabel } from '@/generation/rules/taskTypeLabels';
import { toast } from '@/kit/dialogs/toast';
import type { ConsoleState } from '../records';
import { deriveReferences, type References, sentCounts, taskTypeFor } from '../references/derive';
import { imagesChooseTask, slotsOf } from '../references/selection/limits';
import { settleReferences } from '../references/settle';
import { currentReferenceInputs, useReferences } from '../references/store';
import { currentResolutionOf, useConsole } from '../store';

/** Something is set in the advanced tray. A sound takes none of it, nor does lip-sync. */
export function hasActiveSettings(state: ConsoleState): boolean {
  if (state.mode === 'AUDIO' || state.taskType === 'LIP_SYNC') return false;
  if (state.mode === 'TEXT') return hasPromptDecorations(state.prefixSuffix);
  return hasPromptDecorations({ ...state, ...state.prefixSuffix });
}

const hasPromptText = (state: ConsoleState, references: References): boolean =>
  /\S/.test(state.prompt) || references.promptSourceItems.length > 0;

const hasPromptInput = (state: ConsoleState, references: References): boolean =>
  hasPromptText(state, references) ||
  (state.omniStoryboardShots.length > 0 && takesStoryboard(state.modelId)) ||
  state.activeQuickFunctionId !== null ||
  hasActiveSettings(state);

/** Whether the references and the prompt suit the task. */
export function evaluateRun(state: ConsoleState, references: References): RunEvaluation {
  // A text has no task that could name what it lacks: the press tells it.
  if (state.mode === 'TEXT' && !hasPromptText(state, references)) {
    return { status: 'blocked', missing: [], warnings: [] };
  }
  return evaluateInputs({
    mode: state.mode,
    modelId: state.modelId,
    taskType: state.taskType,
    counts: sentCounts(references),
    selectedAudioCount: references.selectedCounts.audio,
    hasPromptInput: hasPromptInput(state, references),
    videoResolution: currentResolutionOf(state),
  });
}

export const currentRunEvaluation = (): RunEvaluation =>
  evaluateRun(useConsole.getState(), useReferences.getState());

/** Why the prompt can't mention one more image; nothing when it can. */
export function guardImageMention(asset: MentionedAsset): string | undefined {
  settleReferences();
  const inputs = currentReferenceInputs();
  const before = useReferences.getState();
  const prompt = `${inputs.prompt} ${boundMentionText(asset.name, asset.assetId)}`;
  const after = deriveReferences({ ...inputs, prompt, mentionedAssets: [...inputs.mentionedAssets, asset] });
  const count = sentCounts(before).image;
  if (sentCounts(after).image === count) return undefined;

  const follows = !inputs.tabLocked && imagesChooseTask(inputs);
  const taskType = follows ? taskTypeFor(inputs, after.offeredCounts) : inputs.taskType;
  const limit = slotsOf(taskType, inputs.modelId).image;
  if (count < limit) return undefined;
  const label = getModelTaskTypeLabel(taskType, inputs);
  return limit === 0
    ? `${label}不支持参考图`
    : `${label}最多 ${limit} 张参考图，已有 ${count} 张，无法再添加`;
}

const overLimitDelayMs = 400;

/** Warns once of too many references, when they have stayed too many for a moment. */
export function startOverLimitWarning(): () => void {
  let waiting: string | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = useReferences.subscribe(() => {
    const message = currentRunEvaluation().overLimitMessage;
    if (message === waiting) return;
    waiting = message;
    clearTimeout(timer);
    if (message) timer = setTimeout(() => toast.warning(message, { position: 'center' }), overLimitDelayMs);
  });
  return () => {
    stop();
    clearTimeout(timer);
  };
}
