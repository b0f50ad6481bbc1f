import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { connectedSourceIds } from '@/canvas/model/connections';
import { hasNodeContent } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import type { SpecialRetry } from '@/canvas/nodes/registry/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import type { WindowEvents } from '@/common/windowEvents';
import { separatedParts, separationModel } from '@/generation/families/audio/separation';
import { nodesWithRun } from '@/generation/launch/regenerate/resetNode';
import { createRunGuard } from '@/generation/launch/regenerate/runGuard';
import type { RunNodeData } from '@/generation/records';
import { runApiTask } from '@/generation/services';
import { toast } from '@/kit/dialogs/toast';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { addWaitingNode, refuseOrder } from './paidNode';

type Request = WindowEvents['orvex_submit_audio_separation_task'];

const feature = 'AI 人声分离';

const filmOf = ({ refVideoNodeIds }: { refVideoNodeIds?: string[] }) => refVideoNodeIds?.[0];

/**
 * Whether a film's sound is being separated. This is read from the canvas, so that it also holds for a task that goes
 * on after a restart.
 */
const isUnderWay = (filmId: string) =>
  openDocument.nodes
    .filter(isContent)
    .some(
      ({ data }) => data.apiModel === separationModel && data.status === 'loading' && filmOf(data) === filmId,
    );

const recordOf = ({ sourceNodeId, videoUrl }: Omit<Request, 'taskType'>): RunNodeData => ({
  mode: 'AUDIO',
  prompt: separatedParts[0],
  paramsSummary: feature,
  apiModel: separationModel,
  modelName: getModelConfig(separationModel)?.name,
  audioSourceUrls: [videoUrl],
  refVideos: [videoUrl],
  refVideoNodeIds: [sourceNodeId],
});

async function run(nodeId: string, record: RunNodeData) {
  const tool = { featureKey: 'tool.audio-separation', entry: 'panel' } as const;
  // A failure stands on the node.
  await runApiTask({ resultId: nodeId, data: record, tool }).catch(() => {});
}

/**
 * Separates a film's sound into voice and music. The first result takes the waiting node, the other gets one of its
 * own.
 */
export async function runAudioSeparationTask(request: Request): Promise<void> {
  const { sourceNodeId } = request;
  if (refuseOrder(sourceNodeId, separationModel)) return;
  if (isUnderWay(sourceNodeId)) return toast.info('该视频的这个分离任务正在进行中');
  const record = recordOf(request);
  const nodeId = addWaitingNode(sourceNodeId, feature, record, { select: false });
  if (!nodeId) return;
  toast.info(`${feature}任务已提交，请在画布上查看进度`);
  requestNodeFocus(nodeId);
  await run(nodeId, record);
}

const guard = createRunGuard();

/** Retries a separation. An ordinary rerun would look for connected sounds, but the node is connected with a film. */
export const separationRetry: SpecialRetry = {
  appliesTo: data => data.apiModel === separationModel,
  alsoRegenerates: true,
  retry(nodeId, data) {
    const films = connectedSourceIds(nodeId, openDocument.connections).filter(
      id => contentNode(id)?.data.video,
    );
    const known = filmOf(data) ?? '';
    // Another film may have taken its place.
    const sourceNodeId = films.includes(known) ? known : (films[0] ?? known);
    const videoUrl = contentNode(sourceNodeId)?.data.video ?? data.refVideos?.[0];
    if (!videoUrl) return toast.error('源视频节点不存在');
    if (hasNodeContent(data))
      return void runAudioSeparationTask({ sourceNodeId, videoUrl, taskType: 'VOCAL_SEPARATION' });
    const busy = guard.describeBusy(nodeId);
    if (busy) return toast.warning(busy);
    if (refuseOrder(nodeId, separationModel)) return;
    const record = recordOf({ sourceNodeId, videoUrl });
    if (changeNodes(nodesWithRun(nodeId, record))) void run(nodeId, record);
  },
};
