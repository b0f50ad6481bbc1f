import { isUsableText } from '@/canvas/model/nodeContent';
import type { CanvasNode } from '@/canvas/model/records';
import { builtInPromptTables } from '../prompt/builtInOptions';
import { composeRunPrompt } from '../prompt/runPrompt';
import { hasPromptDecorations } from '../prompt/stylePrompt';
import { collectMarketplaceTemplateIds, distinctIds } from '../prompt/templateIds';
import { shotMovementText } from '../shots/movementText';
import { orderRunSourceIds } from './references/runReferences';
import { sentReferences, shotsOf } from './references/sentReferences';
import type { RunInput } from './runInput';
import { referencedNodeIds } from './runRecord';

const noLook = {
  cameraSettings: undefined,
  filmFilter: undefined,
  style: undefined,
  viewMode: undefined,
  focusCropSourceNodeIds: undefined,
  focusCropDirective: undefined,
};

/** The console keeps choices that its present mode or model hides. They must not reach a paid prompt unseen. */
function withoutHiddenChoices(input: RunInput): RunInput {
  const { activeMode: mode } = input;
  return {
    ...input,
    omniStoryboardShots: shotsOf(input),
    ...(mode !== 'VIDEO' && { videoMovementShot: undefined }),
    ...((mode === 'TEXT' || mode === 'AUDIO') && { ...noLook, functionPrompt: undefined }),
    ...(mode === 'AUDIO' && { prefixSuffix: undefined }),
  };
}

/** Turns what the console shows into the prompt, the references and the sources of a run. Changes nothing. */
export function composeRun(shown: RunInput, nodes: readonly CanvasNode[]) {
  const input = withoutHiddenChoices(shown);
  const { libraryAssets = [], prompts = builtInPromptTables, selectedNodes = [] } = input;
  const { words, texts, mentionedAssets, selected, references } = sentReferences(input, nodes);

  const movementPrompt = shotMovementText(input.videoMovementShot);
  const promptSourceNodeIds = texts.map(({ id }) => id);
  const sources = {
    referenceNodeIds: referencedNodeIds(references),
    promptSourceNodeIds,
    cropSourceIds: input.focusCropSourceNodeIds,
    candidateSourceIds: distinctIds(selectedNodes.map(({ id }) => id)),
  };
  return {
    ...input,
    finalPrompt: composeRunPrompt({
      ...input,
      apiReferences: references.images,
      combinedRefVideos: references.videos.map(({ url }) => url),
      combinedRefAudios: references.audios.map(({ url }) => url),
      mergedMentionedAssets: mentionedAssets,
      nodes,
      rawCombinedPrompt: words,
      movementPrompt,
      prompts,
    }),
    prompts,
    references,
    mentionedAssets,
    promptSourceNodeIds,
    promptTemplateIds: collectMarketplaceTemplateIds(words, {
      entries: libraryAssets.filter(({ type }) => type === 'text'),
      favorites: input.mktFavorites,
    }),
    sourceIds: orderRunSourceIds(sources, nodes),
    selectedAudioNodes: selected.filter(({ data }) => data.audio && !data.video),
    hasPromptText: words !== '',
    hasSupplement:
      hasPromptDecorations({ ...input, ...input.prefixSuffix, movementPrompt }) ||
      isUsableText(input.functionPrompt),
  };
}
