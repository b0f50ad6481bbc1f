import { mapList } from '@/canvas/model/lists';
import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { patchData } from '@/canvas/model/patchData';
import { isEqual } from '@/canvas/model/plainValues';
import { isCanvasReadonly, peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNode, Size } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { updateNodeData } from './services';

type DataPatch = Readonly<Record<string, unknown>>;

const burstMs = 250;
let burstEnd = Number.NEGATIVE_INFINITY;

/** A burst of changes is one undo step, recorded before the first. */
function throttledHistoryRecord(): void {
  const now = performance.now();
  if (now <= burstEnd) return;
  burstEnd = now + burstMs;
  undoRouter.recordCanvasHistory();
}

/** The size stands twice: what is saved and opened again is the style's. */
export function withSize(node: CanvasNode, size: Partial<Size>): CanvasNode {
  const given = withoutUndefined({ width: size.width, height: size.height });
  const { zIndex, ...style } = node.style ?? {};
  const { measured, ...unmeasured } = node;
  const resized = { ...unmeasured, ...given, style: { ...style, ...given } };
  return isEqual(resized, node) ? node : resized;
}

function replaceNode(id: string, change: (node: CanvasNode) => CanvasNode) {
  openDocument.setNodes(nodes => mapList(nodes, node => (node.id === id ? change(node) : node)));
}

export interface NodePatch {
  data?: DataPatch;
  sizing?: Partial<Size>;
  /** False for what only changes the view of a node, or is reported by a run. */
  recordHistory?: boolean;
  /** The sender has recorded the undo step itself. */
  isRecorded?: boolean;
}

/** Changes a node with the hand's undo step, also while the canvas is not on screen. */
export function patchNode(id: string, { data = {}, sizing, isRecorded = false, ...patch }: NodePatch) {
  const recordHistory = !isRecorded && (patch.recordHistory ?? true);
  const hasData = Object.keys(data).length > 0;
  if (!id || !(hasData || sizing)) return;
  const node = openDocument.node(id);
  // A step that changes nothing would take a press to undo.
  if (node && !sizing && isEqual(patchData(node.data, data), node.data)) return;
  if (node && recordHistory && !peekCanvasReadonly()) throttledHistoryRecord();
  if (hasData) updateNodeData(id, data, isRecorded || recordHistory);
  if (!node || (recordHistory && isCanvasReadonly())) return;
  // Who only reads a project may still leaf through a node's images.
  if (hasData && peekCanvasReadonly()) {
    replaceNode(id, shown => ({ ...shown, data: patchData(shown.data, data) }) as CanvasNode);
  }
  if (sizing) replaceNode(id, shown => withSize(shown, sizing));
}

/** Prompts mention nodes by name, so no two may share one. The user reads it. */
export function refuseTakenName(name: string, id?: string): boolean {
  const bearsIt = ({ id: otherId, data }: CanvasNode) =>
    otherId !== id && typeof data.name === 'string' && data.name.trim() === name;
  if (!name || isAutoNumberName(name) || !openDocument.nodes.some(bearsIt)) return false;
  toast.warning(`已有同名节点「${name}」，请换一个名字`);
  return true;
}

export function renameNode(id: string, name: string) {
  if (!openDocument.node(id) || isCanvasReadonly() || refuseTakenName(name, id)) return;
  undoRouter.recordCanvasHistory();
  updateNodeData(id, { name }, true);
}
