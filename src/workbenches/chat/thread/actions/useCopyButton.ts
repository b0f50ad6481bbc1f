import type { MouseEvent } from 'react';
import { createLog } from '@/common/log';
import { useFlash } from '@/kit/useFlash';
import { writeClipboard } from '@/kit/writeClipboard';

const log = createLog('chat');

/** Copies a text and answers whether that has worked. A failure is logged as `failure`. */
export async function copyText(text: string, failure = '复制失败:'): Promise<boolean> {
  try {
    await writeClipboard(text);
    return true;
  } catch (error) {
    log.error(failure, error);
    return false;
  }
}

/** The state of a copy button, which confirms the copying for a moment. */
export function useCopyButton(copy: () => Promise<boolean>) {
  const [isCopied, flash] = useFlash(1200);
  async function onClick(event: MouseEvent) {
    event.stopPropagation();
    if (!isCopied && (await copy())) flash();
  }
  return { isCopied, onClick };
}
