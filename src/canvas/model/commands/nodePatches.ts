import { onWindowEvents } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { mapList } from '../lists';
import { isAutoNumberName } from '../mentions/assetName';
import { withoutUndefined } from '../nodeData';
import { openDocument } from '../openDocument';
import { undoRouter } from '../openHistory';
import { patchData } from '../patchData';
import { isEqual } from '../plainValues';
import { isCanvasReadonly, peekCanvasReadonly } from '../readonlyState';
import type { CanvasNode, Size } from '../records';

type DataPatch = Readonly<Record<string, unknown>>;

const burstMs = 250;
let burstEnd = Number.NEGATIVE_INFINITY;

/** A burst of changes is one undo step, recorded before the first. */
export function throttledHistoryRecord(): void {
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

interface NodePatch {
  data?: DataPatch;
  sizing?: Partial<Size>;
  /** False for what only changes the view of a node, or is reported by a run. */
  recordHistory?: boolean;
  /** Whoever sends it has recorded the step itself. */
  isRecorded?: boolean;
}

/**
 * Lets anybody change a node by a window event, also while the canvas is not on screen. `updateNodeData` writes data,
 * or keeps a finished result until its project can be written. Answers how to stop.
 */
export function startNodePatchEvents(
  updateNodeData: (nodeId: string, patch: DataPatch, isByHand?: boolean) => void,
): () => void {
  function patchNode(id: string, { data = {}, sizing, isRecorded = false, ...patch }: NodePatch) {
    const recordHistory = !isRecorded && (patch.recordHistory ?? true);
    const hasData = Object.keys(data).length > 0;
    if (!id || !(hasData || sizing)) return;
    const node = openDocument.node(id);
    if (node && recordHistory && !peekCanvasReadonly()) throttledHistoryRecord();
    if (hasData) updateNodeData(id, data, isRecorded || recordHistory);
    if (!node || (recordHistory && isCanvasReadonly())) return;
    // Who only reads a project may still leaf through a node's images.
    if (hasData && peekCanvasReadonly()) {
      replaceNode(id, shown => ({ ...shown, data: patchData(shown.data, data) }) as CanvasNode);
    }
    if (sizing) replaceNode(id, shown => withSize(shown, sizing));
  }

  /** Prompts mention nodes by name, so no two may share one. */
  function renameNode(id: string, name: string) {
    if (!openDocument.node(id) || isCanvasReadonly()) return;
    const bearsIt = ({ id: otherId, data }: CanvasNode) =>
      otherId !== id && typeof data.name === 'string' && data.name.trim() === name;
    if (name && !isAutoNumberName(name) && openDocument.nodes.some(bearsIt)) {
      return toast.warning(`已有同名节点「${name}」，请换一个名字`);
    }
    undoRouter.recordCanvasHistory();
    updateNodeData(id, { name }, true);
  }

  return onWindowEvents({
    orvex_edit_node_name: ({ nodeId, newName }) => renameNode(nodeId, newName),
    orvex_node_update: ({ id, ...patch }) => patchNode(id, patch),
    orvex_update_node_data: ({ nodeId, ...patch }) => patchNode(nodeId, patch),
    orvex_node_resize: ({ id, ...sizing }) => patchNode(id, { sizing }),
  });
}
