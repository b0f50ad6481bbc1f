import { networkFaultOf } from '@/common/networkFaults';
import type { RequestStage } from './errors';

export type ErrorParty = 'client-network' | 'service' | 'unknown';

/** Whose side a failure is on. A reply of any status proves that the user's network worked. */
export function errorParty({ code, status }: { code?: string; status?: number }): ErrorParty {
  if (status !== undefined) return 'service';
  return networkFaultOf(code)?.party ?? 'unknown';
}

const stageWords: Record<RequestStage, string> = {
  upload: '上传素材',
  submit: '提交任务',
  poll: '查询任务',
};

export const stepOf = (stage: RequestStage) => stageWords[stage];

/** The user's text when no reply came. */
export function transportMessage(stage: RequestStage | undefined, code: string): string {
  const words = stage ? `${stageWords[stage]}失败：` : '请求失败：';
  if (code === 'PLATFORM_UNSUPPORTED') return `${words}网页版不支持此操作，请使用桌面版`;
  return words + (networkFaultOf(code)?.text ?? '无法连接服务，请检查网络后重试');
}

/** The step that failed, read back from the text of a transport failure. */
export function failureStepLabel(text: string): string | undefined {
  return Object.values(stageWords).find(words => text.includes(`${words}失败：`));
}
