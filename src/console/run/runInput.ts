import { openDocument } from '@/canvas/model/openDocument';
import type { ImageReference } from '@/generation/launch/references/records';
import { expandMentionedAssetReferences } from '@/generation/launch/references/runReferences';
import type { RunInput } from '@/generation/launch/runInput';
import { paramsSummaryOf } from '../model/consoleParams';
import { findSlashCommand, useConsoleOptionSources } from '../options/sources/optionSources';
import type { ConsoleState } from '../records';
import type { ConsoleReferenceItem } from '../references/records';
import { nodeIdsOf, ofKind } from '../references/selection/kinds';
import { useCandidates, useReferences } from '../references/store';
import { useConsole } from '../store';

const imageReference = ({ nodeId, url, imageIndex, displayName }: ConsoleReferenceItem): ImageReference => ({
  source: 'canvas-node',
  nodeId,
  imageUrl: url,
  imageIndex,
  displayName,
});

function focusCropFields({
  focusCrops,
}: ConsoleState): Pick<RunInput, 'focusCropSourceNodeIds' | 'focusCropDirective'> {
  if (focusCrops.length === 0) return {};
  return {
    focusCropSourceNodeIds: focusCrops.flatMap(crop => crop.sourceNodeId ?? []),
    focusCropDirective: '最后一张参考图是框选出的局部，请着重参考其中的内容',
  };
}

/** What the console shows, as the run takes it. */
export function currentRunInput(): RunInput {
  const state = useConsole.getState();
  const { mediaItems, promptSourceItems, canvasMentionItems, mentionableAssets } = useReferences.getState();
  const { mergedPrompts, mktFavorites } = useConsoleOptionSources.getState();
  const quickFunction = findSlashCommand(state.activeQuickFunctionId);
  const nodesOf = (ids: readonly string[]) => ids.flatMap(id => openDocument.node(id) ?? []);
  const entriesOf = (kind: 'video' | 'audio') =>
    ofKind(mediaItems, kind).map(({ url, nodeId }) => ({ url, nodeId }));
  const savedPrompts = useCandidates.getState().libraryAssets.filter(asset => asset.type === 'text');
  return {
    ...state,
    ...focusCropFields(state),
    paramsSummary: paramsSummaryOf(state, useReferences.getState()),
    functionPrompt: quickFunction?.prompt,
    prompts: mergedPrompts,
    mktFavorites: mktFavorites.favorites ?? undefined,
    selectedNodes: nodesOf(openDocument.selectedNodeIds),
    textNodes: nodesOf(nodeIdsOf(promptSourceItems)),
    orderedReferenceItems: [
      ...ofKind(mediaItems, 'image').map(imageReference),
      ...expandMentionedAssetReferences(state.focusCrops),
    ],
    refVideoEntries: entriesOf('video'),
    refAudioEntries: entriesOf('audio'),
    canvasMentionItems,
    libraryAssets: [...mentionableAssets, ...savedPrompts],
  };
}
