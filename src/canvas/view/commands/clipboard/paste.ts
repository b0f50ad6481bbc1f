import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { Point } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { pasteClipboard } from '../../import/systemClipboard';
import { shortcutText } from '../keys/keymap';
import { ownJpegClipboardMark } from './copyImage';
import { handlePaste, hasCopiedNodes, resolvePasteSource } from './nodeClipboard';

/** False leaves the key to the browser, which then hands over the system's clipboard in a paste event. */
export function takesPasteKey(): boolean {
  if (peekCanvasReadonly() || resolvePasteSource() === 'node') return true;
  // The browser would hand this picture over as a PNG.
  return ownJpegClipboardMark.isSet && platformHost.shell.isOwnJpegOnClipboard();
}

/** Pastes what was copied last, as far as can be told without a paste event. */
export async function pasteAnything(point?: Point): Promise<void> {
  if (resolvePasteSource() === 'external' && (await pasteClipboard(point))) return;
  if (hasCopiedNodes()) await handlePaste(point);
  else toast.info(`没有已复制的节点；在别处复制的内容请按 ${shortcutText('paste')} 粘贴`);
}
