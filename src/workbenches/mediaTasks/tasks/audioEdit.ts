import { contentNode } from '@/canvas/view/results/besideSource';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { recordOpSettle } from '@/platform/telemetry/taskTelemetry';
import { askMediaJob, canEditMedia } from '@/storage/media/hostJobs';
import { addMadeMedia } from '../../clips/addMadeMedia';
import { isLongEnough } from '../../clips/clipWindow';
import { makeFromNode } from '../../clips/makeFromNode';
import { requireStorageRoot } from '../../clips/storageRoot';
import { formatClipTime, formatSpeed, normalizeSpeed } from '../../clips/times';
import type { AudioEditTaskRequest } from '../records';

const modes = {
  trim: { verb: '截取', op: 'audio_trim', errorCode: 'AUDIO_TRIM_FAILED' },
  speed: { verb: '变速', op: 'audio_speed', errorCode: 'AUDIO_SPEED_FAILED' },
} as const;

export const isAudioEditRequest = ({ nodeId, audioUrl, mode, segments }: AudioEditTaskRequest): boolean =>
  Boolean(nodeId && audioUrl && modes[mode]) &&
  Array.isArray(segments) &&
  segments.length > 0 &&
  segments.every(segment => isLongEnough(segment));

/** The text and the name for the node of a result. */
export function describeEditedAudio(
  { mode, tempo }: Pick<AudioEditTaskRequest, 'mode' | 'tempo'>,
  outputs: readonly TimeRange[],
  index: number,
): { prompt: string; feature: string } {
  const { start = 0, end = 0 } = outputs[index] ?? {};
  const range = `${formatClipTime(start)}–${formatClipTime(end)}`;
  if (mode === 'speed') return { prompt: `变速 ${formatSpeed(tempo)}×`, feature: '音频变速' };
  if (outputs.length > 1)
    return { prompt: `片段 ${index + 1}/${outputs.length} ${range}`, feature: '音频分段' };
  return { prompt: `截取 ${range}`, feature: '音频截取' };
}

/** Cuts or re-times a sound. The results stand beside it. */
export async function runAudioEditTask(request: AudioEditTaskRequest): Promise<void> {
  const { nodeId, audioUrl, mode, segments } = request;
  if (!canEditMedia('editAudio')) return promptDesktopOnly('音频编辑');
  if (!contentNode(nodeId)) return toast.error('源音频节点不存在');
  return makeFromNode(nodeId, async whenBack => {
    const tempo = normalizeSpeed(request.tempo);
    const { verb, op, errorCode } = modes[mode];
    const id = `audio-edit-${nodeId}`;
    const operation = { featureKey: 'tool.audio-editor', op, startedAt: Date.now() } as const;
    toast.info(`正在${verb}音频…`, { id });
    try {
      await requireStorageRoot();
      const { outputs } = await askMediaJob('editAudio', rootPath => ({
        audioUrl,
        rootPath,
        filenamePrefix: `audio-${mode}-${nodeId}`,
        segments,
        tempo,
      }));
      await whenBack(`音频${verb}`, id);
      const sounds = outputs.map(({ path }, index) => ({
        kind: 'audio' as const,
        path,
        ...describeEditedAudio({ mode, tempo }, outputs, index),
      }));
      if (addMadeMedia(nodeId, sounds).length === 0) throw new Error('源音频节点不存在');
      toast.success(`已生成 ${outputs.length} 个音频节点`, { id });
      recordOpSettle({ ...operation, status: 'success' });
    } catch (error) {
      recordOpSettle({ ...operation, status: 'failed', errorCode });
      toast.failure('音频编辑失败', error, { id });
    }
  });
}
