import type { MentionedAsset } from '@/canvas/model/mentions/records';
import type { CanvasNode } from '@/canvas/model/records';
import type { TaskType } from '@/models/contract/taskTypes';
import { noModeParams, snapshotModeParams, videoResolutionOf } from '../launch/modeParams';
import { createRealPersonReferenceResolver } from '../launch/references/realPerson';
import type { AudioSourceFields, ImageReference, MediaEntry } from '../launch/references/records';
import type { PromptTables } from '../prompt/records';
import { chosenViewMode, hasCameraSettings, lookUpOption } from '../prompt/stylePrompt';
import { distinctIds } from '../prompt/templateIds';
import type { RunNodeData } from '../records';
import { getVideoModelFlags } from '../rules/modelFlags';
import { getSnapshotParamFlags } from '../rules/modelParams';
import { getReferenceChannelLabel } from '../runner/referenceChannel';
import type { RunWish } from './records';
import { referenceNamesOf } from './words';

/** What goes into a run beside its prompt, each list in the order in which the prompt counts it. */
export interface RunReferences {
  images: readonly ImageReference[];
  videos: readonly MediaEntry[];
  audios: readonly MediaEntry[];
  audioSources: AudioSourceFields;
}

const filled = <Item>(list: readonly Item[] | undefined) => (list?.length ? [...list] : undefined);

/** A film goes from its first picture to its second one, whoever makes it again: their order is all that tells. */
export function framesFirst<Image>(images: readonly Image[], wish: RunWish): readonly Image[] {
  const [first, last] = [images[wish.firstFrameIndex ?? 0], images[wish.lastFrameIndex ?? 1]];
  const isPair = wish.activeTaskType === 'FIRST_LAST_FRAME' && images.length === 2;
  return isPair && first && last ? [first, last] : images;
}

const nodeIdsOf = (items: readonly { nodeId?: string }[]) => items.flatMap(({ nodeId }) => nodeId || []);

export const referencedNodeIds = ({ images, videos, audios, audioSources }: RunReferences): string[] =>
  distinctIds(
    nodeIdsOf([...images, ...videos, ...audios]),
    audioSources.audioSourceNodeIds,
    audioSources.imageSourceNodeIds,
  );

/** The reference fields of a record. Empty lists are undefined, so that they replace what a node held before. */
export function buildReferenceFields(
  { images, videos, audios, audioSources }: RunReferences,
  modelId: string,
  nodes: readonly CanvasNode[],
) {
  const registered = createRealPersonReferenceResolver({ modelId, getNodes: () => nodes });
  const refImages = images.map(({ imageUrl }) => imageUrl);
  const refVideos = videos.map(({ url }) => url);
  const refAudios = filled(audios.map(({ url }) => url));
  return {
    references: filled(images),
    refImage: refImages[0],
    refImages: filled(refImages),
    apiReferenceNames: filled(referenceNamesOf(images, nodes)),
    refNodeIds: filled(nodeIdsOf(images.filter(({ source }) => source === 'canvas-node'))),
    apiRefImages: filled(registered.images(refImages, images)),
    refVideos: filled(refVideos),
    refVideoNodeIds: filled(nodeIdsOf(videos)),
    apiRefVideos: filled(registered.videos(refVideos, nodeIdsOf(videos))),
    klingReferenceVideoEnabled: videos.length > 0 || undefined,
    refAudios,
    refAudioNodeIds: filled(nodeIdsOf(audios)),
    apiRefAudios: refAudios,
    apiRefChannel: getReferenceChannelLabel(modelId),
    audioSourceNodeIds: filled(audioSources.audioSourceNodeIds),
    audioSourceUrls: filled(audioSources.audioSourceUrls),
    audioSourceTrackIds: filled(audioSources.audioSourceTrackIds),
    imageSourceNodeIds: filled(audioSources.imageSourceNodeIds),
    imageSourceUrls: filled(audioSources.imageSourceUrls),
  } satisfies Partial<RunNodeData>;
}

/** A console run once its prompt is composed and its task is settled. */
export interface ComposedRun extends RunWish {
  prompts: PromptTables;
  finalPrompt: string;
  modelName: string;
  effectiveTaskType: TaskType | undefined;
  references: RunReferences;
  mentionedAssets: readonly MentionedAsset[];
  promptSourceNodeIds: readonly string[];
  promptTemplateIds: readonly string[];
}

type Looks = Pick<RunWish, 'filmFilter' | 'style' | 'viewMode'>;

/** The marketplace templates behind the chosen filter, style and view. */
export const decorationTemplateIds = (
  prompts: PromptTables,
  { filmFilter, style, viewMode }: Looks,
): string[] =>
  distinctIds([
    lookUpOption(prompts.FILM_FILTER_TEMPLATE_IDS, filmFilter),
    lookUpOption(prompts.STYLE_TEMPLATE_IDS, style),
    lookUpOption(prompts.VIEW_MODE_TEMPLATE_IDS, chosenViewMode(viewMode)),
  ]);

type DecoratedRun = Looks &
  Pick<ComposedRun, 'prompts' | 'prefixSuffix' | 'cameraSettings'> &
  Partial<Pick<ComposedRun, 'reusedTemplateIds' | 'promptTemplateIds' | 'mentionedAssets'>>;

/** What a record says of all that was chosen beside the typed prompt. */
export function decorationFields(run: DecoratedRun) {
  const { prompts, filmFilter, style } = run;
  const viewMode = chosenViewMode(run.viewMode);
  return {
    prefixPrompt: run.prefixSuffix?.prefixPrompt || undefined,
    suffixPrompt: run.prefixSuffix?.suffixPrompt || undefined,
    cameraSettings: hasCameraSettings(run.cameraSettings) ? run.cameraSettings : undefined,
    filmFilter: filmFilter || undefined,
    filmFilterName: lookUpOption(prompts.FILM_FILTER_NAMES, filmFilter),
    style: style || undefined,
    styleName: lookUpOption(prompts.STYLE_NAMES, style),
    viewMode,
    viewModeName:
      lookUpOption(prompts.VIEW_MODE_NAMES, viewMode) ??
      prompts.VIEW_MODES?.find(({ id }) => id === viewMode)?.name,
    mktTemplateIds: filled(
      distinctIds(
        run.reusedTemplateIds,
        run.promptTemplateIds,
        decorationTemplateIds(prompts, run),
        run.mentionedAssets?.map(asset => asset.sourceTemplateId),
      ),
    ),
  };
}

/** What a run leaves out is undefined, so that it replaces what its node held before. */
export function buildRunNodeData(run: ComposedRun, nodes: readonly CanvasNode[]): RunNodeData {
  const { activeMode: mode, selectedModelId: apiModel, effectiveTaskType: taskType, config } = run;
  const videoSize = videoResolutionOf(apiModel, config);
  const hasFramePair = taskType === 'FIRST_LAST_FRAME';
  const fusesImages = hasFramePair || getVideoModelFlags({ id: apiModel }).isVeo31Components;
  return {
    ...noModeParams,
    ...snapshotModeParams(mode, { ...config, videoSize }, getSnapshotParamFlags(apiModel, taskType)),
    ...decorationFields(run),
    ...buildReferenceFields(run.references, apiModel, nodes),
    mode,
    apiModel,
    modelName: run.modelName,
    taskType,
    count: config.count,
    seed: config.seed === -1 ? undefined : config.seed,
    paramsSummary: run.paramsSummary || undefined,
    prompt: run.finalPrompt,
    originalPrompt: run.prompt,
    mentionedAssets: filled(run.mentionedAssets),
    promptSourceNodeIds: filled(run.promptSourceNodeIds),
    videoMovementShot: undefined,
    omniStoryboardShots: filled(run.omniStoryboardShots),
    firstFrameIndex: undefined,
    lastFrameIndex: undefined,
    multiImageFusion: (fusesImages && run.references.images.length > 1) || undefined,
    quickFunctionId: run.quickFunctionId,
    mentionedNodes: undefined,
    lipSync: undefined,
  };
}
