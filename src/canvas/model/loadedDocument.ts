import { isRecord, recordsIn } from '@/common/isRecord';
import { dropMalformedFolds, normalizeFoldState } from './folds/foldLinks';
import { normalizeParentNodeOrder } from './geometry';
import { pendingMidjourneyActions } from './midjourney';
import { nodeKindFacts } from './nodeKinds';
import { interruptedPromptReverse, promptReverseViewMode } from './promptReverse';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from './records';

type Fields = Record<string, unknown>;

const interruptedImports: Record<NonNullable<CanvasNodeData['importKind']>, string> = {
  transcode: '上次转码未完成，请删除后重新转码',
  slice: '上次切分未完成，请删除后重新切分',
  derive: '上次保存未完成，请删除后重新操作',
};

function isStoredNode(value: unknown): value is Fields & { id: string; position: Fields } {
  return isRecord(value) && typeof value.id === 'string' && isRecord(value.position);
}

/** The data as an interrupted piece of work leaves them: an error that says what to do next. */
function interrupted(data: CanvasNodeData, errorMessage: string): CanvasNodeData {
  const { importProgress, importKind, loadingLabel, mjActionPending, ...rest } = data;
  return { ...rest, status: 'error', errorMessage };
}

/** A result that waits for the node reaches it after this, and takes the error away. */
function settleInterruptedWork(
  nodeId: string,
  data: CanvasNodeData,
  importing?: ReadonlySet<string>,
): CanvasNodeData {
  const { status, mode, importKind, importProgress } = data;
  if (status === 'loading' && mode === 'TEXT' && data.viewModeName === promptReverseViewMode) {
    return interrupted(data, interruptedPromptReverse(data));
  }
  const isLostAction = status === 'loading' && data.mjActionPending && !pendingMidjourneyActions.has(nodeId);
  if (isLostAction) return interrupted(data, '上次 Midjourney 操作未完成，请回到原图重新操作');
  if (importing?.has(nodeId)) return data;
  if (importKind && Object.hasOwn(interruptedImports, importKind)) {
    return interrupted(data, interruptedImports[importKind]);
  }
  return typeof importProgress === 'number'
    ? interrupted(data, '上次导入未完成，请删除后重新拖入文件')
    : data;
}

function coordinate(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : 0;
}

const groupDataOf = ({ isCollapsed, ...kept }: CanvasNodeData) => kept;

/**
 * Makes a consistent canvas of a stored node list, whatever the project was in the middle of when it was saved. The nodes
 * in `importing` are still being filled by this page.
 */
export function normalizeLoadedNodes(stored: unknown, importing?: ReadonlySet<string>): CanvasNode[] {
  const entries = Array.isArray(stored) ? stored.filter(isStoredNode) : [];
  const groupIds = new Set(entries.filter(({ type }) => type === 'group').map(({ id }) => id));

  const nodes = entries.map(({ hidden, dragHandle, extent, parentId, ...entry }) => {
    const data: CanvasNodeData = isRecord(entry.data) ? dropMalformedFolds(entry.data) : {};
    const isGroup = entry.type === 'group';
    const hasParent = typeof parentId === 'string' && groupIds.has(parentId);
    return {
      ...entry,
      type: isGroup ? 'group' : 'UNIVERSAL',
      position: { x: coordinate(entry.position.x), y: coordinate(entry.position.y) },
      // The folds themselves hide their cards anew after loading.
      ...(hidden === true && Boolean(data.retouchDraftOf) && { hidden }),
      ...(dragHandle !== undefined && !nodeKindFacts(data)?.dragsWhole && { dragHandle }),
      ...(parentId ? { parentId: hasParent ? parentId : null } : extent !== undefined && { extent }),
      data: isGroup ? groupDataOf(data) : settleInterruptedWork(entry.id, data, importing),
    } as CanvasNode;
  });
  return normalizeFoldState(normalizeParentNodeOrder(nodes));
}

/** Leaves out connections whose ends are gone, and gives each an id of its own. */
export function normalizeLoadedConnections(
  stored: unknown,
  nodes: readonly CanvasNode[],
): CanvasConnection[] {
  const nodeIds = new Set<unknown>(nodes.map(node => node.id));
  const ids = new Set<string>();
  const connections: CanvasConnection[] = [];
  for (const entry of recordsIn(stored)) {
    const { source, target } = entry;
    if (source === target || !nodeIds.has(source) || !nodeIds.has(target)) continue;
    // Connections made in the same millisecond may share an id.
    const own = typeof entry.id === 'string' && !ids.has(entry.id) ? entry.id : `c-${source}-${target}`;
    if (ids.has(own)) continue;
    ids.add(own);
    const isSound = entry.id === own && entry.type === 'custom';
    connections.push(
      (isSound ? entry : { ...entry, id: own, type: 'custom' }) as unknown as CanvasConnection,
    );
  }
  return connections;
}
