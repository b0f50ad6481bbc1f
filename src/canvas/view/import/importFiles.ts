import { addToCanvas, buildContentNode } from '@/canvas/model/commands/addNodes';
import { boundsOfBlock, placePastedNodes } from '@/canvas/model/copies/clipboard';
import { leftImportProject } from '@/canvas/model/leftImports';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { clearedFields } from '@/canvas/model/nodeFields';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { tagOriginalityChannel } from '@/canvas/model/originality/nodeOriginality';
import type { OriginalityChannel } from '@/canvas/model/originality/records';
import { placeAround, placeAtPoint, placeInView, revealRect } from '@/canvas/model/placement/placeInView';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData, NodeMode, Point, Size } from '@/canvas/model/records';
import { createLimiter } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { formatBytes } from '@/common/formatBytes';
import { createLog } from '@/common/log';
import { chooseFiles } from '@/kit/chooseFiles';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { updateNodeData } from '@/projects/services';
import { selectsItself } from '../results/besideSource';
import { discardNode, reportImportProgress, settleNode } from '../results/pendingNodes';
import { importGridCell } from './importPlaces';
import { inspectFile, type MediaSource } from './inspectFile';
import { keepFile } from './keepFile';

const log = createLog('canvas');

/** More copies at once would only compete for the disk. */
const inTurn = createLimiter(3);

/** A patch that clears all fields about the medium that a node held before. */
const formerMedium = {
  ...clearedFields('own', 'result', 'error'),
  isMultiImageExpanded: undefined,
  imageOverlay: undefined,
  elementEdit: undefined,
  configNode: undefined,
  apiModel: undefined,
  modelName: undefined,
};

const importing = (): CanvasNodeData => ({
  status: 'loading',
  loadingStartedAt: Date.now(),
  importProgress: 0,
});

const described = ({ file, kind }: MediaSource): CanvasNodeData => ({
  mode: kind.toUpperCase() as NodeMode,
  fileName: file.name,
});

async function importedData(nodeId: string, source: MediaSource, channel: OriginalityChannel) {
  const stored = await inTurn(() => keepFile(source, percent => reportImportProgress(nodeId, percent)));
  return tagOriginalityChannel(channel, { ...described(source), ...stored, status: 'success' });
}

function describeFailure(error: unknown): string {
  const text = errorMessage(error, '未知错误');
  return /ENOSPC|EDQUOT|quota/i.test(text) ? '磁盘空间不足，请清理后重试' : text;
}

/** Browser edition: who leaves the machine without knowing it never sees such a file again. */
async function tellOfLargeFiles(files: readonly File[]) {
  const most = await platformHost.cloudMedia.fileMaxBytes?.().catch(() => undefined);
  const large = files.filter(({ size }) => most !== undefined && size > most);
  if (most === undefined || large.length === 0) return;
  const names = large.map(({ name }) => `「${name}」`).join('');
  toast.warning(`${names}超过 ${formatBytes(most)}，不会上传到云端，只保存在这台浏览器里，请及时下载保存`, {
    id: 'large-files',
    duration: Number.POSITIVE_INFINITY,
  });
}

export interface ImportOptions {
  /** The place on the canvas; left out, the files go where there is room. */
  point?: Point;
  channel?: OriginalityChannel;
}

/** Dropped files come exactly where the user points; chosen and pasted ones keep clear of the nodes there. */
function placeFor(block: Size, { point, channel }: ImportOptions): Point {
  if (!point) return placeInView({ block });
  if (channel === 'paste') return placeAtPoint(point, block);
  return channel === 'upload' ? placeAround(point, block) : point;
}

/**
 * Makes a node of each medium, all as one undo step. What is refused or can't be stored leaves no node, and the user
 * reads why. A text among the files is such a reason, known beforehand. Answers the ids of the nodes that stay.
 */
export async function importFiles(
  files: readonly (File | string)[],
  { point, channel = 'upload' }: ImportOptions = {},
): Promise<string[]> {
  if (isCanvasReadonly()) return [];
  const projectId = currentProject()?.id;
  const inspected = await Promise.all(files.map(file => (file instanceof File ? inspectFile(file) : file)));
  if (leftOriginProject(projectId)) return [];
  const failures = inspected.filter(source => typeof source === 'string');
  const jobs = inspected
    .filter(source => typeof source !== 'string')
    .map((source, index, all) => {
      const data = { ...described(source), ...importing() };
      return {
        source,
        node: buildContentNode(importGridCell({ x: 0, y: 0 }, index, all.length), data, {
          size: source.size,
        }),
      };
    });
  if (jobs.length > 0) {
    const grid = jobs.map(({ node }) => node);
    const block = boundsOfBlock(grid);
    const nodes = placePastedNodes(grid, placeFor(block, { point, channel }));
    if (!addToCanvas({ nodes, select: channel === 'paste' && selectsItself() })) return [];
    revealRect(boundsOfBlock(nodes));
  }

  const imported = await Promise.all(
    jobs.map(async ({ source, node: { id } }) => {
      try {
        settleNode(id, withoutUndefined(await importedData(id, source, channel)));
        return [id];
      } catch (error) {
        log.error('导入文件失败:', error);
        discardNode(id);
        failures.push(`「${source.file.name}」导入失败：${describeFailure(error)}`);
        return [];
      }
    }),
  );
  void tellOfLargeFiles(jobs.map(({ source }) => source.file));
  const [first, ...more] = failures;
  if (first) toast.error(more.length > 0 ? `${first}（另有 ${more.length} 个也未能导入）` : first, 5000);
  return imported.flat();
}

/** Gives a node this file in place of its medium. When that fails it throws, and the node is as it was. */
export async function importIntoNode(
  nodeId: string,
  file: File,
  { recordHistory = true } = {},
): Promise<void> {
  const source = await inspectFile(file);
  if (typeof source === 'string') throw new Error(source);
  const before = openDocument.node(nodeId)?.data;
  if (!before || isCanvasReadonly()) return;
  if (before.status === 'loading' || before.slotsPending) throw new Error('该节点正在处理中，请稍后重试');

  const { status, loadingStartedAt } = before as CanvasNodeData;
  const stopImporting = () => settleNode(nodeId, { status, loadingStartedAt });
  updateNodeData(nodeId, importing());
  const imported = await importedData(nodeId, source, 'upload').catch(error => {
    stopImporting();
    throw new Error(describeFailure(error), { cause: error });
  });
  // The undo step is recorded only now, when the import has succeeded. Undo must find the node at rest.
  const isStep = recordHistory && openDocument.node(nodeId) !== undefined && !leftImportProject(nodeId);
  if (isStep) {
    stopImporting();
    undoRouter.recordCanvasHistory();
  }
  settleNode(nodeId, { ...formerMedium, ...imported }, isStep);
}

/** Asks the user for files, and imports them. */
export const chooseFilesToImport = (point?: Point): void =>
  chooseFiles('image/*,video/*,audio/*', files => void importFiles(files, { point }), { multiple: true });
