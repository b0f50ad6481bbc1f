import { openDocument } from '@/canvas/model/openDocument';
import type { RunWish } from '@/generation/plan/records';
import { paramsSummaryOf, sentConfigOf } from '../model/consoleParams';
import { findSlashCommand, useConsoleOptionSources } from '../options/sources/optionSources';
import { referenceFields } from '../references/derive';
import { nodeIdsOf } from '../references/selection/kinds';
import { useCandidates, useReferences } from '../references/store';
import { useConsole } from '../store';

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
    paramsSummary: paramsSummaryOf(state, references),
    quickFunctionId: quickFunction?.id,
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
