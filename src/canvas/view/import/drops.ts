import { onNodeDrop } from '@/canvas/model/commands/addNodes';
import { isCanvasReadonly, peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { Point } from '@/canvas/model/records';
import { markOperation } from '@/common/recentOperations';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { isTypingTarget } from '@/kit/keys';
import { isCanvasInputSuspended } from '../commands/inputGuard';
import { canvasViewport } from '../flow/viewport/canvasViewport';
import { draggedNode, dragTypes } from './dragTypes';
import { importFiles } from './importFiles';
import { importLinks, isWebLink } from './importLinks';
import { importText } from './importText';

const ownTargets = '[data-side-drawer], [data-internal-drag="true"]';

const takenTypes = ['Files', 'text/uri-list', 'text/plain', dragTypes.node, dragTypes.toolbox];

/** Whether a drop belongs to another part of the editor's window. The canvas takes all others. */
function isForOthers(target: EventTarget | null, { types }: DataTransfer): boolean {
  // A toolbox comes out of the library's window, which stays open above the canvas.
  if (types.includes(dragTypes.toolbox))
    return target instanceof Element && target.closest('[role=dialog]') !== null;
  // A reference within a prompt carries nothing.
  if (!types.some(type => takenTypes.includes(type))) return true;
  if (isCanvasInputSuspended() || types.includes(dragTypes.referenceThumbnail)) return true;
  if (!(target instanceof Element)) return false;
  // The chips of a field take no typing, but text that is dropped on them is the field's.
  const isInField = isTypingTarget(target.closest('[contenteditable="true"]') ?? target);
  if (isInField && types.includes('text/plain') && !types.includes('text/uri-list')) return true;
  return target.closest(ownTargets) !== null;
}

/** Answers the drag's content when the canvas takes it. */
function claim(event: DragEvent): DataTransfer | undefined {
  const { target, dataTransfer } = event;
  if (!dataTransfer || isForOthers(target, dataTransfer)) return undefined;
  event.preventDefault();
  event.stopPropagation();
  return dataTransfer;
}

function takeDrop(content: DataTransfer, point: Point): unknown {
  const toolboxId = content.getData(dragTypes.toolbox);
  if (toolboxId) return sendWindowEvent('toolbox-paste', { toolboxId, flowPoint: point });
  const node = draggedNode(content);
  if (node) return onNodeDrop('UNIVERSAL', point, node);
  if (content.files.length > 0) return importFiles([...content.files], { point, channel: 'drag' });
  const addresses = content
    .getData('text/uri-list')
    .split('\n')
    .map(line => line.trim())
    .filter(line => line && !line.startsWith('#'));
  if (addresses.length === 0) return importText(content.getData('text/plain'), point, 'drag');
  const links = addresses.filter(isWebLink);
  return links.length > 0 ? importLinks(links, point, 'drag') : toast.error('只能导入 http 或 https 链接');
}

export function handleDragOver(event: DragEvent): void {
  const content = claim(event);
  if (content) content.dropEffect = peekCanvasReadonly() ? 'none' : 'copy';
}

/** A drag that is refused never drops, so a read-only project says why as soon as one comes into the window. */
export function handleDragEnter({ relatedTarget, target, dataTransfer }: DragEvent): void {
  if (!relatedTarget && dataTransfer && !isForOthers(target, dataTransfer)) isCanvasReadonly();
}

export function handleDrop(event: DragEvent): void {
  const content = claim(event);
  if (!content || isCanvasReadonly()) return;
  markOperation('drop-import');
  // The next Ctrl+Z means this drop, not the prompt that had the caret.
  canvasViewport.element()?.focus({ preventScroll: true });
  void takeDrop(content, canvasViewport.screenToFlow(event));
}
