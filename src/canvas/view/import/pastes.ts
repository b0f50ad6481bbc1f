import { onNodeDrop } from '@/canvas/model/commands/addNodes';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { extensionOf } from '@/common/mediaTypes';
import { markOperation } from '@/common/recentOperations';
import { isTypingTarget } from '@/kit/keys';
import { mediaExtensionForType } from '@/storage/assets/persistMedia';
import { isCanvasInputSuspended } from '../commands/inputGuard';
import { importFiles } from './importFiles';
import { importLinks, isWebLink } from './importLinks';
import { pastePoint } from './importPlaces';

function withName(file: File): File {
  const extension = !extensionOf(file.name) && mediaExtensionForType(file.type);
  return extension ? new File([file], `pasted-media-${Date.now()}.${extension}`, { type: file.type }) : file;
}

/** Files become media nodes, links what they lead to, and any other text a text node. */
export function handleClipboardPaste(event: ClipboardEvent): void {
  const { clipboardData, target, defaultPrevented } = event;
  if (!clipboardData || defaultPrevented || isTypingTarget(target) || isCanvasInputSuspended()) return;
  const files = [...clipboardData.files];
  const text = clipboardData.getData('text/plain').trim();
  if (files.length === 0 && !text) return;
  event.preventDefault();
  if (isCanvasReadonly()) return;

  markOperation('paste-import');
  const point = pastePoint();
  const words = text.split(/\s+/);
  if (files.length > 0) void importFiles(files.map(withName), { point, channel: 'paste' });
  else if (words.every(isWebLink)) void importLinks(words, point, 'paste');
  else onNodeDrop('UNIVERSAL', point, { mode: 'TEXT', prompt: text });
}
