/*
 * Starts the analysis of a picture or film and turns what the runner returns into the data of a
 * text node. After the checks in startPromptReverse, both branches secure a waiting node and hand
 * a work function to runInNode, which supplies `pay`, `keep` and `showLabel` and writes failures
 * into the node. A picture yields its record only at the end. A film also reports checkpoints, key
 * frames and an interim analysis on the way, so that a failed run can be resumed in the same node.
 */
import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { createNewNodeId } from '@/canvas/model/commands/ids';
import { buildConnection } from '@/canvas/model/connections';
import { shownImageOf } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { promptReverseViewMode, resumeHintText } from '@/canvas/model/promptReverse';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData, ContentNode } from '@/canvas/model/records';
import { clearedErrorFields } from '@/canvas/model/runFields';
import { autoNameFrom, contentNode } from '@/canvas/view/results/besideSource';
import { sha256OfText } from '@/common/contentHash';
import { toast } from '@/kit/dialogs/toast';
import { addParloPrefix } from '@/models/text/catalogue/models';
import { persistImageBlob } from '@/storage/assets/persistImage';
import { promptReverseRunner } from '../../analysis/runner';
import { buildPromptReverseConfig, type PromptReverseConfig } from '../../config/config';
import { knownAddressOf, readCheckpoint } from '../../model/checkpoint';
import type {
  AudioReview,
  CheckpointKeyframe,
  ImageReverseResult,
  KeyframeReference,
  PromptReverseRequest,
  StoredReference,
  VideoReverseResult,
} from '../../records';
import { shownPrompt } from '../../writing/citations';
import { sourceImageReference } from '../../writing/imagePrompt';
import { type FilmKeyframes, keyframeNodeId } from './keyframeNodes';
import { placeFilmResult } from './layoutKeyframes';
import { isBeingReversed, runInNode, writeResult } from './runInNode';

/**
 * The time after which the node counts as given up. Other text nodes have some minutes; here every request has a limit
 * of its own.
 */
const reverseBudgetMs = 6 * 3_600_000;

interface StartedRun {
  request: PromptReverseRequest;
  source: ContentNode;
  cfg: PromptReverseConfig;
  /**
   * Comes from the second parameter of startPromptReverse, so a caller can put another runner in
   * place of the default one.
   */
  runner: typeof promptReverseRunner;
}

/**
 * Kept apart from waitingText because a resumed node needs only these fields: its name and
 * references stay as they are. The start time is also what findResumableReverseNode compares to
 * find the newest failure.
 */
export const waitingFields = (cfg: PromptReverseConfig, loadingLabel: string): CanvasNodeData => ({
  status: 'loading',
  loadingStartedAt: Date.now(),
  loadingLabel,
  loadingBudgetMs: reverseBudgetMs,
  apiModel: addParloPrefix(cfg.models.text),
});

/** The data of a new node that waits for a text. */
export const waitingText = (cfg: PromptReverseConfig, loadingLabel: string, refNodeIds: string[]) => ({
  mode: 'TEXT' as const,
  prompt: '',
  ...waitingFields(cfg, loadingLabel),
  modelName: promptReverseViewMode,
  viewModeName: promptReverseViewMode,
  refNodeIds,
  textOrigin: 'ai' as const,
});

/** Adds the node that waits for the text. Nothing on a read-only canvas, which the user is told. */
function addResultNode({ request, source, cfg }: StartedRun): string | undefined {
  // The id is made before the node because the connection has to name it too.
  const id = createNewNodeId();
  const { nodes } = openDocument;
  const position =
    request.mediaKind === 'video'
      ? placeFilmResult(nodes, source)
      : placeInView({ nodes, anchorId: source.id, block: newNodeSize });
  const node = buildContentNode(
    position,
    {
      ...waitingText(cfg, '准备分析', [source.id]),
      autoName: autoNameFrom(promptReverseViewMode, source),
    },
    { id },
  );
  const connections = [buildConnection(source.id, id, Date.now())];
  // Without an id both branches stop here, before runInNode is called and anything is paid for.
  return addToCanvas({ nodes: [node], connections }) ? id : undefined;
}

/**
 * Runs a picture in a new node each time. There is no checkpoint for pictures, so a repeated run
 * saves only through the paid answers that `pay` finds for the same subject.
 */
function reversePicture(run: StartedRun, image: string): Promise<void> | undefined {
  const nodeId = addResultNode(run);
  if (!nodeId) return undefined;
  const { request, source, cfg, runner } = run;
  const { options, entry = 'toolbar' } = request;
  return runInNode({
    nodeId,
    sourceId: source.id,
    modelId: cfg.models.text,
    entry,
    async work({ signal, showLabel, pay }) {
      const { dataUrl: imageDataUrl, ...size } = await runner.readSourcePicture(image);
      // The subject is a hash of the picture's data, so after a failure another node with the same
      // picture gets the answers already paid for. It also keeps the long data URL out of the
      // order's id.
      await pay(await sha256OfText(imageDataUrl), async orders => {
        const { analysis, prompt, displayText, ruleKey, ruleVersion, models } = await runner.runImage({
          imageDataUrl,
          ...size,
          options,
          cfg,
          signal,
          orders,
          onProgress: ({ label }) => showLabel(label),
        });
        const record: ImageReverseResult = {
          version: 1,
          mediaKind: 'image',
          options,
          analysis,
          prompts: { image: { prompt, displayText } },
          references: [sourceImageReference],
          ruleKey,
          ruleVersion,
          models,
          sourceNodeId: source.id,
          finishedAt: Date.now(),
        };
        // No status is set here: `pay` adds 'success' and clears the loading label when it lands
        // the patch.
        return { patch: { prompt: displayText, promptReverse: JSON.stringify(record) } };
      });
    },
  });
}

/**
 * `nodeId` is null as long as a key frame can't be tied to a node on the canvas, as in the interim
 * result.
 */
const storedReference = (
  { name, role, source, timestamp_ms }: CheckpointKeyframe | KeyframeReference,
  nodeId: string | null,
): StoredReference => ({ name, role, nodeId, timestampMs: timestamp_ms, source });

/**
 * Runs a film in a new node or, on a retry, in the failed one. The runner's callbacks put
 * intermediate states into the node; the outcome returned at the end replaces them and drops the
 * checkpoint.
 */
function reverseFilm(run: StartedRun, video: string): Promise<void> | undefined {
  const { request, source, cfg, runner } = run;
  const { options, resumeNodeId, entry = 'toolbar' } = request;
  // If the failed node has been deleted meanwhile, the run falls back to a new node and starts
  // without a checkpoint.
  const resumed = contentNode(resumeNodeId);
  const nodeId = resumed ? resumed.id : addResultNode(run);
  if (!nodeId) return undefined;
  if (resumed) writeResult(nodeId, { ...clearedErrorFields, ...waitingFields(cfg, '准备分析') });
  // validateReverseOptions leaves `bgmEnabled` out unless it is true, so the stored record turns
  // the missing field into an explicit false.
  const base = {
    version: 1,
    mediaKind: 'video',
    options: { ...options, bgmEnabled: options.bgmEnabled === true },
  } as const;
  // Has to stay a variable: onCheckpoint replaces it during the run, and the failure message, the
  // key frame callbacks and the final outcome read the newest value through the closure.
  let checkpoint = readCheckpoint(resumed?.data.promptReverseCheckpoint);
  // This address names the payment's subject and goes to the runner, while the media bridge below
  // is given `video` itself.
  const videoUrl = knownAddressOf(video, source.data.sourceUrl, checkpoint);
  return runInNode({
    nodeId,
    sourceId: source.id,
    modelId: cfg.models.text,
    entry,
    // Called after the failure, so the hint fits the last checkpoint saved and not the one the run
    // began with. An empty hint is filtered out and leaves no trailing space.
    describeFailure: text => [text, resumeHintText(checkpoint)].filter(Boolean).join(' '),
    work: ({ projectId, signal, showLabel, keep, pay }) =>
      pay(videoUrl, async orders => {
        const keyframes = (pictures: FilmKeyframes['pictures']) => ({ sourceId: source.id, pictures });
        const jobId = `reverse-${crypto.randomUUID()}`;
        const result = await runner.runVideo({
          videoUrl,
          media: runner.createMediaBridge({ videoUrl: video, jobId, signal }),
          cfg,
          options,
          signal,
          orders,
          checkpoint,
          onProgress: ({ label }) => showLabel(label),
          onCheckpoint(saved) {
            // The variable serves this run, the JSON text a later retry. While the project is
            // closed `keep` doesn't land the patch at once, but a failure still writes the last
            // one together with the error.
            checkpoint = saved;
            keep({ patch: { promptReverseCheckpoint: JSON.stringify(saved) } });
          },
          async onKeyframesReady(references) {
            // Promise.all keeps the order of the references. The index is what ties a picture to
            // its checkpoint entry and later to its key frame node, so nothing may be left out or
            // moved.
            const pictures = await Promise.all(
              references.map(async ({ name, dataUrl }, index) => {
                // A frame whose path the checkpoint already holds is not stored a second time.
                const path = checkpoint?.keyframes[index]?.path;
                if (path) return { image: path };
                return persistImageBlob(await (await fetch(dataUrl)).blob(), { projectId, baseName: name });
              }),
            );
            keep({ patch: {}, keyframes: keyframes(pictures) });
            // A picture that is still a data URL has no stored path, so null takes its place and
            // the list keeps its length: a stored first frame and an unstored second one give
            // [path, null].
            return pictures.map(({ image }) => (image.startsWith('data:') ? null : image));
          },
          onAnalysisReady(analysis) {
            // Shows the analysis before there are prompts, and stays in the node if a later step
            // fails. A `has_audio` that isn't a boolean becomes null, which keeps "unknown" apart
            // from "no sound".
            const interim: VideoReverseResult = {
              ...base,
              analysis,
              prompts: null,
              references: (checkpoint?.keyframes ?? []).map(keyframe => storedReference(keyframe, null)),
              audio: {
                hasAudio: typeof analysis.has_audio === 'boolean' ? analysis.has_audio : null,
                review: (analysis.audio_review as AudioReview | undefined) ?? null,
                segments: [],
                transcriptionModel: null,
              },
              ruleKey: '',
              ruleVersion: '',
              models: cfg.models,
              stageLog: [],
            };
            keep({ patch: { promptReverse: JSON.stringify(interim) } });
          },
        });
        // Prompts from the local rules still count as a success; the user only gets a warning.
        if (result.promptSource === 'fallback') toast.warning(localPromptsText);
        const { analysis, prompts, ruleKey, ruleVersion, models, stageLog, audio, adapterAudio } = result;
        const record: VideoReverseResult = {
          ...base,
          analysis,
          prompts,
          references: result.references.map((reference, index) =>
            storedReference(reference, keyframeNodeId(nodeId, index)),
          ),
          audio: { hasAudio: adapterAudio.has_audio, ...audio },
          adapterAudio,
          ruleKey,
          ruleVersion,
          models,
          stageLog,
          sourceNodeId: source.id,
          finishedAt: Date.now(),
        };
        // Frames without a path become null instead of being filtered out, so that the others keep
        // their index: paths a, none, c give a, null, c. Without a checkpoint the list is empty.
        const stored = checkpoint?.keyframes.map(({ path }) => (path ? { image: path } : null));
        return {
          patch: {
            prompt: shownPrompt(prompts.referenced.displayText),
            promptReverse: JSON.stringify(record),
            promptReverseVariant: 'referenced',
            // The checkpoint is of no more use, and would be part of every save.
            promptReverseCheckpoint: undefined,
          },
          // The user may have deleted key frames before the run was resumed.
          keyframes: keyframes(stored ?? []),
        };
      }),
  });
}

export const localPromptsText = '模型适配未完成，提示词已由本地规则生成';
export const switchedOffText = '提示词反推功能未开放';

/**
 * Analyses a node's picture or film and writes prompts into a text node beside it. Ends with the run, and never
 * rejects.
 */
export async function startPromptReverse(
  request: PromptReverseRequest,
  runner = promptReverseRunner,
): Promise<void> {
  const source = contentNode(request.nodeId);
  if (!source) return void toast.error('源节点不存在');
  const medium = request.mediaKind === 'video' ? source.data.video : shownImageOf(source.data);
  if (!medium) return void toast.error(request.mediaKind === 'video' ? '节点没有视频' : '节点没有图片');
  const cfg = buildPromptReverseConfig(request);
  if (!cfg.enabled) return void toast.error(switchedOffText);
  // Checked by source, so a retry and a new run for the same node can't overlap. There is no await
  // between this check and the point where runInNode registers the source; adding one would let
  // two quick starts both pass.
  if (isBeingReversed(source.id)) return void toast.info('该节点正在反推中');
  // Needed here although addResultNode copes with a read-only canvas, because a resumed film uses
  // its existing node and never gets there.
  if (isCanvasReadonly()) return;
  const run = { request, source, cfg, runner };
  await (request.mediaKind === 'video' ? reverseFilm(run, medium) : reversePicture(run, medium));
}
