import { createLog } from '@/common/log';
import { useFlash } from '@/kit/useFlash';

const log = createLog('chat');

/** Copies, and is true for a moment after that has worked. */
export function useCopy(failure = '复制失败:') {
  const [isCopied, flash] = useFlash(1200);
  async function copy(text: string): Promise<void> {
    try {
      await navigator.clipboard.writeText(text);
      flash();
    } catch (error) {
      log.error(failure, error);
    }
  }
  return { isCopied, copy };
}
