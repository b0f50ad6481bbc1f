import { useRef, useState } from 'react';
import { buildAvatarRequest } from '@/canvas/nodes/run/feedback/errorReport';
import { submitFeedback } from '@/canvas/nodes/run/feedback/submitFeedback';
import { AdminApiError } from '@/platform/adminApi';

const refusals: Record<string, string> = {
  NO_IDENTITY: '请先登录后再提交',
  OVERSEA_EDITION: '当前版本暂不支持提需求',
  NO_DESKTOP_BRIDGE: '当前运行环境无法提交',
  INVALID_PARAMS: '服务端还不支持提需求，请稍后再试',
};

const describeRefusal = (error: unknown) =>
  (error instanceof AdminApiError && refusals[error.code ?? '']) || '提交失败，请稍后重试';

/** Sends the maker a wish for another digital human. */
export function useAvatarRequest() {
  const [state, setState] = useState({ submitting: false, error: '', done: false });
  const isSending = useRef(false);

  async function submit(note: string): Promise<void> {
    if (isSending.current) return;
    isSending.current = true;
    setState({ submitting: true, error: '', done: false });
    try {
      await submitFeedback(user => buildAvatarRequest(user, note));
      setState({ submitting: false, error: '', done: true });
    } catch (error) {
      setState({ submitting: false, error: describeRefusal(error), done: false });
    } finally {
      isSending.current = false;
    }
  }
  return { ...state, submit };
}
