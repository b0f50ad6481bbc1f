/*
 * Runs the making of depth films on the canvas, one at a time for the page. Opening adds a node
 * beside the source and starts the job; a retry starts it again on the same node. The job first
 * makes sure of the models, then makes the film, and shows its phase in a store that also serves
 * as the lock. Its outcome, a path or an error, lands in the node through merge.
 */
import { createStore } from 'zustand';
import { newNodeSize } from '@/canvas/model/commands/addNodes';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { sizeLikeMediumOf } from '@/canvas/model/mediaSize';
import { addBesideSource, contentNode } from '@/canvas/view/results/besideSource';
import { madeFrom } from '@/canvas/view/results/derivedImages';
import { toAssetUrl } from '@/common/assetUrl';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { isSamePicture } from '@/generation/results/samePicture';
import { toast } from '@/kit/dialogs/toast';
import { changeWorkbench, type NodeWorkKind, startNodeWork } from '@/projects/nodeWork';
import { currentProject } from '@/projects/open/openProject';
import { explainMediaFailure } from '@/storage/media/hostJobs';
import { makeDepthVideo } from './job/makeDepthVideo';
import { ensureDepthModels } from './model/ensureModels';
import { type DepthProgress, type ModelReadinessView, readDepthVideo } from './records';

const log = createLog('depthVideo');

type Outcome = { nodeId: string; path: string } | { error: string };

/**
 * The work on a depth film. The result waits until the node can take it. The user stops the work by deleting the node.
 */
export const depthVideoWork: NodeWorkKind<Outcome> = {
  name: 'depthVideo',
  endsWith: 'node',
  merge(data, outcome) {
    const depthVideo = readDepthVideo(data.depthVideo);
    // A node that no longer describes a depth film takes no outcome, neither a film nor an error.
    if (!depthVideo) return undefined;
    // The description stays beside the error, because retryDepthVideo reads the source from it.
    if ('error' in outcome) return { depthVideo: { ...depthVideo, error: outcome.error } };
    const { path, nodeId } = outcome;
    const film = { video: toAssetUrl(path), localFilePath: path, status: 'success' as const };
    const source = contentNode(depthVideo.sourceNodeId);
    // The film takes the place of the description. If the source node has been deleted meanwhile,
    // the film lands without a link to it.
    return { depthVideo: undefined, ...(source ? madeFrom([source], film, nodeId) : film) };
  },
};

export interface DepthVideoJob {
  nodeId: string;
  projectId: string;
  phase: { kind: 'running'; progress: DepthProgress } | { kind: 'models'; view: ModelReadinessView };
}

/** The running job. The page has one at a time. */
export const depthVideoJob = createStore<{ job?: DepthVideoJob }>(() => ({}));

const begun = { kind: 'running', progress: { stage: 'extract', percent: 0 } } as const;

/** Starts a job. Answers false while another film is being made. */
function start(nodeId: string, sourceUrl: string): boolean {
  const projectId = currentProject()?.id;
  // The store is read and filled without an await in between, so two quick calls can't both get
  // past this line.
  if (depthVideoJob.getState().job || !projectId) return false;
  const show = (phase: DepthVideoJob['phase']) =>
    depthVideoJob.setState({ job: { nodeId, projectId, phase } });
  show(begun);
  const work = startNodeWork(depthVideoWork, { nodeId }, async ({ land, signal }) => {
    try {
      await ensureDepthModels(view => show({ kind: 'models', view }), signal);
      // Takes the display back from the models to the film, whose first report may be a while in
      // coming.
      show(begun);
      const onProgress = (progress: DepthProgress) => show({ kind: 'running', progress });
      await land({ nodeId, path: await makeDepthVideo({ sourceUrl, signal, onProgress }) });
    } catch (error) {
      // An abort is no failure to report, so nothing is landed.
      if (signal.aborted) return;
      log.warn('启动生成失败', sourceUrl, error);
      const message = errorMessage(error);
      await land({ error: explainMediaFailure(message) ?? message });
    }
  });
  // The lock is held until the work has ended, after its outcome was landed, and not merely until
  // the film is made.
  void work?.ended.then(() => depthVideoJob.setState({ job: undefined }));
  // Without work there is no end to wait for. A job left in the store would make each later start
  // answer false.
  if (!work) depthVideoJob.setState({ job: undefined });
  return work !== undefined;
}

const busyText = '另一个深度视频正在生成，完成后再点「重试」';

/** Adds a node beside a film, and makes a film of its depth there. */
export function openDepthVideo(sourceNodeId: string): void {
  const source = contentNode(sourceNodeId);
  const sourceUrl = source?.data.video;
  if (!sourceUrl) return;
  const nodeId = addBesideSource(
    sourceNodeId,
    { mode: 'VIDEO', depthVideo: { sourceUrl, sourceNodeId } },
    { feature: '黑白深度', size: sizeLikeMediumOf(source) ?? newNodeSize },
  );
  if (!nodeId) return;
  requestNodeFocus(nodeId, { select: true });
  // The node stays on the canvas when the job is refused, and its stored source lets the user
  // retry later.
  if (!start(nodeId, sourceUrl)) toast.warning(busyText);
}

export function retryDepthVideo(nodeId: string): void {
  const depthVideo = readDepthVideo(contentNode(nodeId)?.data.depthVideo);
  if (!depthVideo) return;
  const { error, ...rest } = depthVideo;
  // The source node may hold another film by now. Its address is used only if it is still the same
  // one; otherwise the retry keeps to the stored address.
  const film = contentNode(rest.sourceNodeId)?.data.video;
  // The film's link, which expires, may have been replaced by its file.
  const sourceUrl = film && isSamePicture(film, rest.sourceUrl) ? film : rest.sourceUrl;
  if (!start(nodeId, sourceUrl)) return void toast.warning(busyText);
  // The old error goes only once the job has started, so a refused retry leaves it in place.
  if (error) changeWorkbench(nodeId, () => ({ depthVideo: rest }));
}
