import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { uniqueNodeName } from '@/canvas/model/nodeNames';
import { openDocument } from '@/canvas/model/openDocument';
import { contentNode } from '@/canvas/view/results/besideSource';
import { type AudioInput, concatLimits } from '@/common/bridge/mediaOpsApi';
import { errorMessage } from '@/common/errors';
import { extensionOf } from '@/common/mediaTypes';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { recordOpSettle } from '@/platform/telemetry/taskTelemetry';
import { largestWhole, storeFile } from '@/storage/assets/storeFile';
import { askMediaJob, canEditMedia, MediaJobError } from '@/storage/media/hostJobs';
import { addMadeMedia } from '../../clips/addMadeMedia';
import { forgetClips } from '../../clips/chosenClips';
import { makeFromNode } from '../../clips/makeFromNode';
import { requireStorageRoot } from '../../clips/storageRoot';
import type { AudioConcatClip, AudioConcatTaskRequest } from '../records';

const sources: readonly unknown[] = ['local', 'canvas', 'library'];

const isClip = ({ id, source, url, file }: AudioConcatClip) =>
  Boolean(id && sources.includes(source) && (url || file));

export const isAudioConcatRequest = ({ sourceNodeId, clips }: AudioConcatTaskRequest): boolean =>
  Boolean(sourceNodeId) &&
  Array.isArray(clips) &&
  clips.length >= concatLimits.minClips &&
  clips.length <= concatLimits.maxClips &&
  clips.every(isClip);

async function soundOf({ file, name, url }: AudioConcatClip): Promise<AudioInput> {
  if (!file) return { audioUrl: url };
  if (file.size > largestWhole) return { audioUrl: (await storeFile(file, extensionOf(name) || 'wav')).url };
  return { audioData: new Uint8Array(await file.arrayBuffer()) };
}

/** Explains a failure to the user. The usual texts don't say that a single clip may be the cause. */
function explain(error: unknown): string {
  const said = error instanceof MediaJobError ? (error.answer.error ?? '') : '';
  if (/matches no streams/i.test(said)) return '有一段没有可用的音轨';
  if (/Invalid data found/.test(said)) return '有一段音频无法识别，请确认文件完好且是音频格式';
  return errorMessage(error) || '音频拼接失败';
}

/** Joins sounds into one. The result is connected with those that are on the canvas. */
export async function runAudioConcatTask({ sourceNodeId, clips }: AudioConcatTaskRequest): Promise<void> {
  if (!canEditMedia('concatAudio')) return promptDesktopOnly('音频拼接');
  if (!contentNode(sourceNodeId)) return toast.error('源音频节点不存在');
  return makeFromNode(sourceNodeId, async whenBack => {
    const id = `audio-concat-${sourceNodeId}`;
    const operation = { featureKey: 'tool.audio-editor', op: 'audio_concat', startedAt: Date.now() } as const;
    toast.info('正在拼接音频…', { id });
    try {
      const [sounds] = await Promise.all([Promise.all(clips.map(soundOf)), requireStorageRoot()]);
      const { path } = await askMediaJob('concatAudio', rootPath => ({
        clips: sounds,
        rootPath,
        filenamePrefix: `audio-concat-${sourceNodeId}`,
      }));
      await whenBack('音频拼接', id);
      const joined = {
        kind: 'audio' as const,
        path,
        feature: '拼接音频',
        prompt: `拼接 ${clips.length} 段`,
        data: { name: uniqueNodeName('拼接音频', openDocument.nodes) },
      };
      const fedBy = clips.flatMap(({ source, nodeId }) => (source === 'canvas' && nodeId ? [nodeId] : []));
      const [nodeId] = addMadeMedia(sourceNodeId, [joined], { fedBy, select: true });
      if (!nodeId) throw new Error('源音频节点不存在');
      forgetClips(sourceNodeId);
      if (openDocument.selectedNodeIds.includes(nodeId)) requestNodeFocus(nodeId);
      toast.success('已生成拼接音频', { id });
      recordOpSettle({ ...operation, status: 'success' });
    } catch (error) {
      recordOpSettle({ ...operation, status: 'failed', errorCode: 'AUDIO_CONCAT_FAILED' });
      toast.error(`音频拼接失败: ${explain(error)}`, { id });
    }
  });
}
