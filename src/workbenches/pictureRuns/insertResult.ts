import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { buildConnection } from '@/canvas/model/connections';
import { nodeDisplaySize } from '@/canvas/model/geometry';
import { mapList } from '@/canvas/model/lists';
import { openDocument } from '@/canvas/model/openDocument';
import { placeNearAnchor } from '@/canvas/model/placement/placeNearAnchor';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { reparentDropped } from '@/canvas/model/reparent';
import { isHiddenRetouchDraft } from '@/canvas/model/retouchDrafts';
import { contentNode } from '@/canvas/view/results/besideSource';
import { addDerivedImageResult, type ResultImage } from '@/canvas/view/results/derivedImages';
import { toast } from '@/kit/dialogs/toast';
import { imageTools } from './records';

const insertedText = '已插入画布';
const failedText = '插入画布失败，请重试';

/** Shows a draft beside its photo, as one undo step. */
export function insertDraft({ nodeId, sourceNodeId }: { nodeId: string; sourceNodeId: string }): void {
  if (peekCanvasReadonly()) return;
  const [source, draft] = [contentNode(sourceNodeId), contentNode(nodeId)];
  if (!source || !draft) {
    toast.error('该记录已不存在，无法插入画布');
    return;
  }
  if (!isHiddenRetouchDraft(draft)) return;
  const block = nodeDisplaySize(draft);
  const { position } = placeNearAnchor({ anchorId: sourceNodeId, block });
  const shown = { ...draft, hidden: false, position, parentId: undefined };
  const nodes = mapList(openDocument.nodes, node => (node.id === nodeId ? shown : node));
  const connection = buildConnection(sourceNodeId, nodeId, Date.now());
  changeNodes(reparentDropped(nodes, new Set([nodeId])), [...openDocument.connections, connection]);
  requestNodeFocus(nodeId, { select: true });
  toast.success(insertedText);
}

/** Adds a node for a picture that the panel has drawn itself. */
export function insertImage({ sourceNodeId, image }: { sourceNodeId: string; image: ResultImage }): void {
  if (peekCanvasReadonly()) return;
  if (!contentNode(sourceNodeId)) {
    toast.error('源节点已不存在，无法插入画布');
    return;
  }
  const feature = imageTools.retouch.label;
  const tellEnd = (isSaved: boolean) => (isSaved ? toast.success(insertedText) : toast.error(failedText));
  const nodeId = addDerivedImageResult({
    sourceNodeId,
    image,
    feature,
    suffix: '修图',
    baseName: 'retouch',
    failedText,
    onSaved: tellEnd,
  });
  if (!nodeId) return;
  requestNodeFocus(nodeId, { select: true });
  // A picture with an address shows at once; bytes have to be stored first.
  if (typeof image === 'string') tellEnd(true);
}
