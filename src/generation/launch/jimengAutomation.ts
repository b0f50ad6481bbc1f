import { readApiConfig } from '@/account/apiConfig';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import type { TaskType } from '@/models/contract/taskTypes';
import { platformHost } from '@/platform/platformHost';
import type { RunNodeData, UpdateNodeData } from '../records';
import { collectErrorMessages } from '../results/errors';

const log = createLog('generation');

const websiteModes: Partial<Record<TaskType, string>> = { FIRST_LAST_FRAME: '首尾帧', MULTI_REF: '全能参考' };

/** Jimeng's own video models are run on its website, with the user's session there. */
export const isJimengWebRun = ({ mode, apiModel }: RunNodeData) =>
  mode === 'VIDEO' && apiModel.startsWith('jimeng-');

export function hasJimengSession(): boolean {
  const hasSession = Boolean(readApiConfig().jimengSessionId);
  if (!hasSession) toast.warning('请先在设置中配置即梦官方 SESSION_ID');
  return hasSession;
}

/** Hands a run to the website. Its videos are watched there: the nodes get no media. */
export async function runJimengAutomation(
  record: RunNodeData,
  resultIds: readonly string[],
  updateNodeData: UpdateNodeData,
): Promise<boolean> {
  try {
    const answer = await platformHost.http.jimengExecuteAutomation?.({
      sessionId: readApiConfig().jimengSessionId,
      prompt: record.prompt,
      model: record.modelName || record.apiModel,
      mode: websiteModes[record.taskType ?? 'TXT2VID'] ?? '智能多帧',
      ratio: record.aspectRatio || '16:9',
      duration: `${record.duration ?? 5}s`,
      referenceImages: record.refImages ?? [],
    });
    if (!answer?.success) throw new Error(answer?.error || '即梦自动化执行失败');
    const handedOver = {
      status: 'success',
      errorMessage: undefined,
      provider: 'jimeng',
      generationMethod: 'automation',
    };
    for (const id of resultIds) updateNodeData(id, handedOver);
    toast.success('即梦视频任务已提交\n请前往即梦官网查看生成结果。');
    return true;
  } catch (error) {
    log.error('即梦自动化失败:', error);
    const errorMessage = collectErrorMessages(error);
    for (const id of resultIds) updateNodeData(id, { status: 'error', errorMessage });
    toast.error(errorMessage);
    return false;
  }
}
