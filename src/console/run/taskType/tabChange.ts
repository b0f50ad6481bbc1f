import { getModelTaskTypeLabel } from '@/generation/rules/taskTypeLabels';
import { toast } from '@/kit/dialogs/toast';
import type { TaskType } from '@/models/contract/taskTypes';
import { replayTyping } from '../../prompt/text/changes';
import { removePromptTokens } from '../../prompt/text/edits';
import { tokenizePrompt } from '../../prompt/text/tokens';
import type { ConsoleState } from '../../records';
import { without } from '../../references/pool/rules';
import type { MentionSources } from '../../references/records';
import { slotsOf } from '../../references/selection/limits';
import { keepTaskTypeOnce, settleReferences } from '../../references/settle';
import { useCandidates, useReferences } from '../../references/store';
import { engageConsole } from '../../shell/visibility';
import { useConsole } from '../../store';

/** The user picks a task by hand. The last thing that was set aside and suits the task comes back. */
export function handleTaskTypeTabChange(taskType: TaskType): void {
  keepTaskTypeOnce();
  useConsole.setState({ taskType });
  engageConsole();
  const slots = slotsOf(taskType, useConsole.getState().modelId);
  const usable = useReferences.getState().backupItems.filter(item => slots[item.kind] > 0);
  const { pinnedBackupIds } = useCandidates.getState();
  const returning = pinnedBackupIds.findLast(id => usable.some(item => item.nodeId === id));
  if (returning) useCandidates.setState({ pinnedBackupIds: without(pinnedBackupIds, [returning]) });
  settleReferences();
  const now = useConsole.getState();
  if (now.taskType === taskType) return;
  const label = getModelTaskTypeLabel(now.taskType, now);
  toast.info(`提示词提到了素材，会按「${label}」生成；只用文字生成，请先从提示词中删去它们`);
}

export const toggleTabLock = (): void => useConsole.setState(({ tabLocked }) => ({ tabLocked: !tabLocked }));

/**
 * While the task takes no references, the prompt holds no mentions: their hidden ids would reach the model. They are back
 * with the next task that takes them.
 */
export function startMentionStripping(): () => void {
  let stripped: (Pick<ConsoleState, 'prompt' | 'mentionedAssets'> & { rest: string }) | undefined;

  function strip(sources: MentionSources): void {
    const { prompt, mentionedAssets } = useConsole.getState();
    const tokens = tokenizePrompt({ ...sources, assetMentionsEnabled: true, prompt, mentionedAssets });
    const mentions = tokens.filter(token => token.isMention);
    if (mentions.length + mentionedAssets.length === 0) return;
    const rest = removePromptTokens(prompt, mentions).value;
    stripped ??= { prompt, mentionedAssets, rest };
    // The picture that the mention stood for is gone with it, which must not undo the user's pick.
    keepTaskTypeOnce();
    useConsole.setState({ prompt: rest, mentionedAssets: [] });
  }

  function bringBack(): void {
    if (!stripped) return;
    const { prompt: before, mentionedAssets, rest } = stripped;
    stripped = undefined;
    const prompt = replayTyping(rest, useConsole.getState().prompt, before).value;
    useConsole.setState({ prompt, mentionedAssets });
  }

  const stopReferences = useReferences.subscribe((now, before) => {
    if (now.assetMentionsEnabled === before.assetMentionsEnabled) return;
    if (now.assetMentionsEnabled) bringBack();
    else strip(before);
  });
  const stopPrompt = useConsole.subscribe((now, before) => {
    if (now.prompt === before.prompt || useReferences.getState().assetMentionsEnabled) return;
    // The prompt may have come with a model that takes its mentions.
    queueMicrotask(() => {
      settleReferences();
      const sources = useReferences.getState();
      if (!sources.assetMentionsEnabled) strip(sources);
    });
  });
  return () => {
    stopReferences();
    stopPrompt();
  };
}
