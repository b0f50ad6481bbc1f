import { getNodeMedia } from '@/canvas/model/nodeMedia';
import { openDocument } from '@/canvas/model/openDocument';
import { TimeoutError, withTimeout } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { mediaKindLabels } from '@/common/mediaTypes';
import {
  isHeard,
  onWindowEvent,
  sendWindowEvent,
  type WindowEventName,
  type WindowEvents,
} from '@/common/windowEvents';
import { upscaleSizes } from '@/models/video/tasks/videoTools';
import { currentProject } from '@/projects/open/openProject';
import { grabVideoFrame } from '@/storage/media/frameGrabber';
import { getImageNaturalSize } from '@/storage/media/naturalSize';
import { invalid, isIntegerIn, readNodeIdArg, readParams, rejected } from '../args';
import '../events';
import { matchListed } from '../generateParams';
import { neighbours } from '../neighbours';
import { CanvasCommandError, type CommandArgs, type CommandHandler } from '../records';
import { runVideoExtendAction } from './extendVideo';
import { buildEmotionRequest, buildMultiAngleRequest, buildRelightRequest } from './imageTools';
import type { ActionTarget, NodeAction } from './records';
import { pollUntil, waitForResultNodes } from './resultNodes';

/** An action never runs its tool: it sends the request that the tool's menu would, and watches the canvas. */

const buildDetailTimeoutMs = 10_000;
const extractAudioWindowMs = 120_000;

/** Fails at once where no tool listens: nobody would answer. */
function askTool<Name extends WindowEventName>(event: Name, detail: WindowEvents[Name]): void {
  if (!isHeard(event)) throw rejected('该功能当前未开放');
  (sendWindowEvent as (name: Name, detail: unknown) => void)(event, detail);
}

function byEvent<Name extends WindowEventName>(
  event: Name,
  buildDetail: (...values: Parameters<NodeAction['run']>) => WindowEvents[Name] | Promise<WindowEvents[Name]>,
  resultWindowMs?: number,
): NodeAction['run'] {
  return async (target, params, context) => {
    const building = Promise.resolve(buildDetail(target, params, context));
    const detail = await withTimeout(building, buildDetailTimeoutMs, '准备动作载荷超时（量图 / 抽帧）').catch(
      error => {
        throw error instanceof TimeoutError ? rejected(error.message) : error;
      },
    );
    // A copy of the project has a node of the same id, and would be paid for.
    if (currentProject()?.id !== context.projectId)
      throw new CanvasCommandError('CANVAS_NOT_READY', '用户已离开原项目，动作未开始');
    return waitForResultNodes(target.id, () => askTool(event, detail), resultWindowMs);
  };
}

const videoTool = (taskType: 'VIDEO_UPSCALE' | 'VIDEO_FPS') =>
  byEvent('orvex_submit_video_tools_task', ({ id, url }, { videoSize }) => {
    const size = matchListed(videoSize, upscaleSizes);
    // Any other would be paid for, and made in the usual size.
    if (videoSize !== undefined && !size) throw invalid(`videoSize 只支持 ${upscaleSizes.join(' / ')}`);
    return { sourceNodeId: id, videoUrl: url, taskType, ...(size && { videoSize: size }) };
  });

const extractAudio: NodeAction['run'] = ({ id, url }) =>
  waitForResultNodes(id, async () => {
    let stop = () => {};
    const end = new Promise<WindowEvents['orvex_extract_audio_settled']>(resolve => {
      stop = onWindowEvent(
        'orvex_extract_audio_settled',
        outcome => outcome.nodeId === id && resolve(outcome),
      );
    });
    try {
      askTool('orvex_extract_audio_task', { nodeId: id, videoUrl: url });
    } catch (error) {
      stop();
      throw error;
    }
    const outcome = await withTimeout(end, extractAudioWindowMs, '音频分离超时')
      .catch(({ message }) => Promise.reject(new CanvasCommandError('TIMEOUT', message, { guided: true })))
      .finally(stop);
    if (outcome.status !== 'success') throw rejected(outcome.errorMessage || '音频分离失败');
  });

async function buildFrameDetail({ id, url }: ActionTarget, { at = 'first' }: CommandArgs) {
  const isSeconds = typeof at === 'number' && Number.isFinite(at) && at >= 0;
  if (!isSeconds && at !== 'first' && at !== 'last') throw invalid('at 只能是 first / last / 非负秒数');
  const { frameData, timestamp } = await grabVideoFrame(
    url,
    isSeconds ? { at } : (at as 'first' | 'last'),
  ).catch(error => {
    throw rejected(`抽帧失败：${errorMessage(error)}`);
  });
  return { nodeId: id, frameData, timestamp };
}

async function buildSliceDetail({ id, url }: ActionTarget, { rows = 2, cols = 2 }: CommandArgs) {
  if (!isIntegerIn(rows, 1, 6) || !isIntegerIn(cols, 1, 6)) throw invalid('rows / cols 须为 1~6 的整数');
  const size = await getImageNaturalSize(url);
  if (!size) throw rejected('量不出图片尺寸（图片可能无法加载）');
  return { sourceNodeId: id, source: { src: url, ...size }, rows, cols };
}

const promptReverse: NodeAction['run'] = async ({ id, kind }) => {
  const resumeNodeId =
    kind === 'video' ? neighbours.findResumableReverseNode(openDocument.nodes, id) : undefined;
  const start = () =>
    askTool('prompt-reverse-start', { nodeId: id, mediaKind: kind, options: {}, resumeNodeId });
  if (!resumeNodeId) return waitForResultNodes(id, start);
  start();
  await pollUntil(() => openDocument.node(resumeNodeId)?.data.status !== 'error', 3000);
  return [resumeNodeId];
};

const layerSplit = byEvent(
  'orvex_layer_split_request',
  ({ id, url }, { maxLayers }, { layerSplitEnabled }) => {
    if (!layerSplitEnabled) throw rejected('分层功能当前未开放');
    if (maxLayers !== undefined && !isIntegerIn(maxLayers, 1, Infinity))
      throw invalid('maxLayers 须为正整数');
    return { nodeId: id, imageUrl: url, ...(maxLayers && { maxLayers }) };
  },
  15_000,
);

const separateVocal = byEvent('orvex_submit_audio_separation_task', ({ id, url }) => ({
  sourceNodeId: id,
  videoUrl: url,
  taskType: 'VOCAL_SEPARATION',
}));

const onVideo = (run: NodeAction['run'], ...params: string[]): NodeAction => ({
  nodeKinds: ['video'],
  params,
  run,
});
const onImage = (run: NodeAction['run'], ...params: string[]): NodeAction => ({
  nodeKinds: ['image'],
  params,
  run,
});

const nodeActionTable = new Map<unknown, NodeAction>([
  ['upscale', onVideo(videoTool('VIDEO_UPSCALE'), 'videoSize')],
  ['fps', onVideo(videoTool('VIDEO_FPS'))],
  ['separate_vocal', onVideo(separateVocal)],
  ['extract_audio', onVideo(extractAudio)],
  ['extract_frame', onVideo(byEvent('orvex_extract_single_frame', buildFrameDetail), 'at')],
  ['prompt_reverse', { nodeKinds: ['image', 'video'], params: [], run: promptReverse }],
  ['layer_split', onImage(layerSplit, 'maxLayers')],
  ['slice_grid', onImage(byEvent('orvex_add_slice_grid_to_canvas', buildSliceDetail), 'rows', 'cols')],
  [
    'relight',
    onImage(
      byEvent('orvex_relight_request', buildRelightRequest),
      'direction',
      'brightness',
      'color_temp',
      'rim_light',
      'model',
    ),
  ],
  [
    'multi_angle',
    onImage(
      byEvent('orvex_multi_angle_request', buildMultiAngleRequest),
      'rotation',
      'tilt',
      'shot',
      'wide_angle',
      'model',
    ),
  ],
  ['emotion', onImage(byEvent('orvex_emotion_request', buildEmotionRequest), 'emotion', 'model')],
  ['extend', onVideo(runVideoExtendAction, 'prompt', 'model', 'duration')],
]);

export const nodeAction: CommandHandler = async (args, context) => {
  const { action } = args;
  const entry = nodeActionTable.get(action);
  if (!entry)
    throw invalid(`action 不支持：${String(action)}；可用：${[...nodeActionTable.keys()].join(', ')}`);
  const params = readParams(args);
  const node = readNodeIdArg(args);
  const { video, image } = getNodeMedia(node.data);
  const [kind, url] = video ? (['video', video] as const) : (['image', image] as const);
  if (!url || !entry.nodeKinds.includes(kind)) {
    throw rejected(
      `动作 ${action} 只适用于${entry.nodeKinds.map(other => mediaKindLabels[other]).join(' / ')}节点`,
    );
  }
  // A misspelt name would be paid for with the default in its place.
  const unknown = Object.keys(params).filter(name => !entry.params.includes(name));
  if (unknown.length > 0) {
    throw invalid(
      `动作 ${action} 不支持参数：${unknown.join(', ')}；可用：${entry.params.join(', ') || '无'}`,
    );
  }
  return { nodeIds: await entry.run({ ...node, kind, url }, params, context), projectId: context.projectId };
};
