import type { MouseEvent } from 'react';
import { createLog } from '@/common/log';
import { useFlash } from '@/kit/useFlash';
import { writeClipboard } from '@/kit/writeClipboard';

const log = createLog('chat');

/** Whether the text got onto the clipboard. Where it didn't, the log says so with `failure`. */
export async function copyText(text: string, failure = '复制失败:'): Promise<boolean> {
  try {
    await writeClipboard(text);
    return true;
  } catch (error) {
    log.error(failure, error);
    return false;
  }
}

/** A button that copies, and says for a moment that it has. */
export function useCopyButton(copy: () => Promise<boolean>) {
  const [isCopied, flash] = useFlash(1200);
  async function onClick(event: MouseEvent) {
    event.stopPropagation();
    if (!isCopied && (await copy())) flash();
  }
  return { isCopied, onClick };
}
