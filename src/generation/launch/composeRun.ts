import { resolveMentions } from '@/canvas/model/mentions/resolveMentions';
import { isUsableText } from '@/canvas/model/nodeContent';
import { nodesById } from '@/canvas/model/nodeIndex';
import type { CanvasNode } from '@/canvas/model/records';
import { builtInPromptTables } from '../prompt/builtInOptions';
import { composeRunPrompt } from '../prompt/runPrompt';
import { hasPromptDecorations } from '../prompt/stylePrompt';
import { collectMarketplaceTemplateIds, distinctIds } from '../prompt/templateIds';
import { isKlingOmniModel } from '../rules/modelFlags';
import { shotMovementText } from '../shots/movementText';
import { composeStoryboardPrompt } from '../shots/storyboard';
import { audioSourceFields, selectAudioModeSources } from './references/audioSources';
import { expandSource } from './references/collectReferences';
import {
  mergeMediaEntries,
  mergeReferenceImages,
  orderRunSourceIds,
  resolveStoryboardMentions,
} from './references/runReferences';
import type { RunInput } from './runInput';
import { type RunReferences, referencedNodeIds } from './runRecord';

const noLook = {
  cameraSettings: undefined,
  filmFilter: undefined,
  style: undefined,
  viewMode: undefined,
  orderedReferenceItems: undefined,
  refVideoEntries: undefined,
  refAudioEntries: undefined,
  focusCropSourceNodeIds: undefined,
  focusCropDirective: undefined,
};

/** The console keeps choices that its present mode or model hides. They must not reach a paid prompt unseen. */
function withoutHiddenChoices(input: RunInput): RunInput {
  const { activeMode: mode } = input;
  return {
    ...input,
    ...(mode !== 'VIDEO' && { videoMovementShot: undefined }),
    ...(!isKlingOmniModel(input.selectedModelId) && { omniStoryboardShots: undefined }),
    ...((mode === 'TEXT' || mode === 'AUDIO') && { ...noLook, functionPrompt: undefined }),
    ...(mode === 'AUDIO' && { prefixSuffix: undefined }),
  };
}

/** Turns what the console shows into the prompt, the references and the sources of a run. Changes nothing. */
export function composeRun(shown: RunInput, nodes: readonly CanvasNode[]) {
  const input = withoutHiddenChoices(shown);
  const { activeMode, selectedModelId, libraryAssets = [], omniStoryboardShots: shots = [] } = input;
  const { prompts = builtInPromptTables, selectedNodes = [] } = input;

  const texts = (input.textNodes ?? []).filter(({ data }) => isUsableText(data.prompt));
  const typed = input.prompt.trim() || (shots.length > 0 ? composeStoryboardPrompt(shots) : '');
  const rawCombinedPrompt = [...texts.map(({ data }) => String(data.prompt).trim()), typed]
    .filter(Boolean)
    .join('\n');

  // Read from the text once more: the console's list may hold a mention that was deleted a moment ago.
  const inPrompt = resolveMentions(
    rawCombinedPrompt,
    libraryAssets,
    input.mentionedAssets,
    input.canvasMentionItems,
  );
  const everyMention = [
    ...inPrompt.mentionedAssets,
    ...resolveStoryboardMentions(shots, libraryAssets).mentionedAssets,
  ];
  const mentionedAssets = everyMention.filter(
    ({ assetId }, index) => everyMention.findIndex(other => other.assetId === assetId) === index,
  );

  const selectedSources = [
    ...new Set(
      selectedNodes.flatMap(node => expandSource(nodesById(nodes).get(node.id) ?? node, nodes, false)),
    ),
  ];
  const audioSources = selectAudioModeSources(selectedSources, { ...input, sunoMode: input.config.sunoMode });
  const mentionedMedia = activeMode === 'IMAGE' || activeMode === 'VIDEO' ? mentionedAssets : [];
  const references: RunReferences = {
    images: mergeReferenceImages(input.orderedReferenceItems ?? [], mentionedMedia),
    videos: mergeMediaEntries('video', input.refVideoEntries ?? [], mentionedMedia, nodes),
    audios: mergeMediaEntries('audio', input.refAudioEntries ?? [], mentionedMedia, nodes),
    audioSources: audioSourceFields(audioSources),
  };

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
    ...composeRunPrompt({
      ...input,
      apiReferences: references.images,
      combinedRefVideos: references.videos.map(({ url }) => url),
      combinedRefAudios: references.audios.map(({ url }) => url),
      mergedMentionedAssets: mentionedAssets,
      nodes,
      rawCombinedPrompt,
      movementPrompt,
      prompts,
    }),
    prompts,
    references,
    mentionedAssets,
    promptSourceNodeIds,
    promptTemplateIds: collectMarketplaceTemplateIds(rawCombinedPrompt, {
      entries: libraryAssets.filter(({ type }) => type === 'text'),
      favorites: input.mktFavorites,
    }),
    sourceIds: orderRunSourceIds(sources, nodes),
    selectedAudioNodes: selectedSources.filter(({ data }) => data.audio && !data.video),
    hasPromptText: rawCombinedPrompt !== '',
    hasSupplement:
      hasPromptDecorations({ ...input, ...input.prefixSuffix, movementPrompt }) ||
      isUsableText(input.functionPrompt),
  };
}
