import { openDocument } from '@/canvas/model/openDocument';
import type { RunWish } from '@/generation/plan/records';
import { referenceDefaultName } from '@/generation/prompt/referenceTokens';
import { paramsSummaryOf, sentConfigOf } from '../model/consoleParams';
import { findSlashCommand, useConsoleOptionSources } from '../options/sources/optionSources';
import type { ConsoleState } from '../records';
import { type References, referenceFields } from '../references/derive';
import { nodeIdsOf } from '../references/selection/kinds';
import { useCandidates, useReferences } from '../references/store';
import { useConsole } from '../store';

function focusCropFields(
  { focusCrops }: ConsoleState,
  { sent }: References,
): Pick<RunWish, 'focusCropSourceNodeIds' | 'focusCropDirective'> {
  if (focusCrops.length === 0) return {};
  // Mentioned pictures are sent after the regions.
  const numbered = sent.images
    .map(({ imageUrl }, index) => ({ imageUrl, name: `@${referenceDefaultName('image', index)}` }))
    .filter(({ imageUrl }) => focusCrops.some(crop => crop.imageUrl === imageUrl));
  return {
    focusCropSourceNodeIds: focusCrops.flatMap(crop => crop.sourceNodeId ?? []),
    focusCropDirective: `${numbered.map(({ name }) => name).join('、')} 是框选出的局部，请着重参考其中的内容`,
  };
}

/** What the console shows, as the run takes it. */
export function currentRunInput(): RunWish {
  const state = useConsole.getState();
  const references = useReferences.getState();
  const { mediaItems, promptSourceItems, canvasMentionItems, mentionableAssets } = references;
  const { mergedPrompts, mktFavorites } = useConsoleOptionSources.getState();
  const quickFunction = findSlashCommand(state.activeQuickFunctionId);
  const nodesOf = (ids: readonly string[]) => ids.flatMap(id => openDocument.node(id) ?? []);
  const savedPrompts = useCandidates.getState().libraryAssets.filter(asset => asset.type === 'text');
  return {
    ...state,
    config: sentConfigOf(state),
    ...focusCropFields(state, references),
    paramsSummary: paramsSummaryOf(state, references),
    functionPrompt: quickFunction?.prompt,
    prompts: mergedPrompts,
    mktFavorites: mktFavorites.favorites ?? undefined,
    selectedNodes: nodesOf(openDocument.selectedNodeIds),
    textNodes: nodesOf(nodeIdsOf(promptSourceItems)),
    ...referenceFields(mediaItems, state),
    canvasMentionItems,
    libraryAssets: [...mentionableAssets, ...savedPrompts],
  };
}
