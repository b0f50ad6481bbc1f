import { addToCanvas } from '@/canvas/model/commands/addNodes';
import { createNewConnectionId, createNewNodeId } from '@/canvas/model/commands/ids';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { boundsOfBlock, placePastedNodes } from '@/canvas/model/copies/clipboard';
import { nameCopies } from '@/canvas/model/copies/nameCopies';
import { remapPastedNodes } from '@/canvas/model/copies/remapPastedNodes';
import { withData } from '@/canvas/model/nodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { placeInView } from '@/canvas/model/placement/placeInView';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { Point } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { currentProject, hasLeftProject } from '@/projects/open/openProject';
import { migrateNodesAcrossProjects } from '@/projects/packages/migrateNodes';
import { type ToolboxRecord, toolboxStore } from '@/storage/collections/toolboxStore';
import { assetManager } from '@/storage/services';
import type { ToolboxPasteRequest } from './events';
import { contentOf } from './records';

const log = createLog('toolbox');

function copyOf(record: ToolboxRecord, flowPoint: Point | undefined) {
  const { nodes, connections, rootGroupId } = contentOf(record);
  const copy = remapPastedNodes(nodes, connections, nodes, createNewNodeId, createNewConnectionId);
  const named = nameCopies(copy, nodes, openDocument.nodes);
  const root = named.find(({ id }) => id === copy.idMap.get(rootGroupId));
  if (!root) throw new Error(`工具箱「${record.name}」的内容缺少根组`);
  const linked = named.map(node => (node === root ? withData(root, { toolboxId: record.id }) : node));
  const placed = placePastedNodes(linked, flowPoint ?? placeInView({ block: boundsOfBlock(linked) }));
  return { rootId: root.id, nodes: placed, connections: copy.connections };
}

let isPasting = false;

/** Puts a saved group on the canvas and selects it, as one undo step. */
export async function pasteToolbox({ toolboxId, flowPoint }: ToolboxPasteRequest): Promise<void> {
  if (isCanvasReadonly()) return;
  if (isPasting) return toast.info('工具箱正在放入画布，请稍候');
  isPasting = true;
  const projectId = currentProject()?.id;
  try {
    await toolboxStore.hydrate();
    const record = toolboxStore.get(toolboxId);
    if (!record) return toast.error('工具箱不存在或已被删除');
    const { rootId, nodes, connections } = copyOf(record, flowPoint);
    const migrated = await migrateNodesAcrossProjects(nodes, assetManager).catch(() => nodes);
    if (hasLeftProject(projectId, `工具箱「${record.name}」`)) return;
    if (addToCanvas({ nodes: migrated, connections })) selectNodes([rootId]);
  } catch (error) {
    log.error('贴出失败', error);
    toast.failure('工具箱贴出失败', error);
  } finally {
    isPasting = false;
  }
}
