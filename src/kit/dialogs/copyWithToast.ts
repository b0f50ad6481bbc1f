import { writeClipboard } from '../writeClipboard';
import { toast } from './toast';

/** Puts a text on the clipboard, and says whether it got there. */
export function copyWithToast(text: string, done: string): Promise<void> {
  return writeClipboard(text).then(
    () => toast.success(done),
    () => toast.error('复制失败，请手动复制'),
  );
}
