import { writeClipboard } from '../writeClipboard';
import { toast } from './toast';

/** Puts a text on the clipboard, and tells the user and the caller whether it got there. */
export async function copyWithToast(text: string, done: string): Promise<boolean> {
  try {
    await writeClipboard(text);
    toast.success(done);
    return true;
  } catch {
    toast.error('复制失败，请手动复制');
    return false;
  }
}
