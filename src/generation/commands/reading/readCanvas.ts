import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { getNodeAbsolutePosition } from '@/canvas/model/geometry';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { getNodeMedia } from '@/canvas/model/nodeMedia';
import { getNodeDisplayName } from '@/canvas/model/nodeNames';
import { openDocument } from '@/canvas/model/openDocument';
import { type CanvasNode, type CanvasNodeData, isGroup } from '@/canvas/model/records';
import { groupBy } from '@/common/groupBy';
import { isRecord } from '@/common/isRecord';
import { usableText } from '@/common/texts';
import { getNodeMode } from '../../rules/nodeModels';
import { invalid, isIntegerIn, readNodeIdArg, readShownNode } from '../args';
import { neighbours } from '../neighbours';
import type { CommandHandler } from '../records';
import { makeVideoPoster } from './poster';

/** Answers are made for a language model: short, in reading order, with ordinals that it can quote. */

/** Nodes whose tops are at most this far apart are read as one row. */
const rowHeight = 150;

const readNodeParamKeys = [
  'taskType',
  'aspectRatio',
  'imageSize',
  'videoSize',
  'duration',
  'quality',
  'seed',
  'count',
];

const number = (value: unknown) => (Number.isFinite(value) ? (value as number) : undefined);

const statusOf = ({ status }: CanvasNodeData) =>
  status === 'loading' || status === 'success' || status === 'error' ? status : 'idle';

/** Embedded media would fill the agent's context, and it can open neither them nor the page's own addresses. */
const commandMediaUrl = (url: string) => (/^(data|blob):/.test(url) ? null : url);

function summarizeCanvasNode(node: CanvasNode, sources: readonly { source: string }[] = []) {
  const data = node.data as CanvasNodeData;
  const { image, video } = getNodeMedia(data);
  const cards = neighbours.deckCards(node.id);
  return withoutUndefined({
    id: node.id,
    type: node.type,
    name: isGroup(node) ? node.data.label : getNodeDisplayName(data),
    mode: isGroup(node) ? 'GROUP' : getNodeMode(data),
    status: statusOf(data),
    deckCards: cards.length > 0 ? cards : undefined,
    hasImage: image !== null,
    hasVideo: video !== null,
    sources: sources.map(({ source }) => source),
    prompt: usableText(data.prompt)?.slice(0, 200),
    model: usableText(data.apiModel),
  });
}

function inReadingOrder(nodes: readonly CanvasNode[]): CanvasNode[] {
  const placed = nodes
    .filter(node => !node.hidden)
    .map(node => ({ node, ...getNodeAbsolutePosition(node, nodes) }));
  let rowTop = Number.NEGATIVE_INFINITY;
  return placed
    .sort((a, b) => a.y - b.y || a.x - b.x)
    .map(({ node, x, y }) => {
      if (y - rowTop > rowHeight) rowTop = y;
      return { node, x, rowTop };
    })
    .sort((a, b) => a.rowTop - b.rowTop || a.x - b.x)
    .map(({ node }) => node);
}

export const snapshot: CommandHandler = ({ limit = 200 }, { projectId }) => {
  if (!isIntegerIn(limit, 1, 500)) throw invalid('limit 必须是 1..500 的整数');
  const { nodes, connections, selectedNodeIds: selectedIds } = openDocument;
  const incoming = groupBy(connections, ({ target }) => target);
  const counts = new Map<string, number>();
  const all = inReadingOrder(nodes).map(node => {
    const summary = summarizeCanvasNode(node, incoming.get(node.id));
    const ordinal = (counts.get(summary.mode) ?? 0) + 1;
    counts.set(summary.mode, ordinal);
    return { ...summary, ordinal };
  });
  const selected = new Set(selectedIds);
  return {
    projectId,
    nodes: all.filter(({ id }, index) => index < limit || selected.has(id)),
    selectedIds,
    total: all.length,
  };
};

/** The host fills in the local paths. */
function mediaOf(data: CanvasNodeData) {
  const { video, image } = getNodeMedia(data);
  const audio = usableText(data.audioUrl) ?? usableText(data.audio);
  const described = (kind: string, url: string, facts = {}) =>
    withoutUndefined({ kind, url: commandMediaUrl(url), localPath: null, ...facts });
  if (video) return described('video', video, { durationSec: number(data.duration) });
  if (image) return described('image', image, { width: number(data.width), height: number(data.height) });
  return audio ? described('audio', audio) : { kind: null, url: null, localPath: null };
}

export const readNode: CommandHandler = async (args, { projectId }) => {
  const { id, data } = await readShownNode(args);
  const sources = openDocument.connections.filter(({ target }) => target === id);
  const summary = summarizeCanvasNode(openDocument.node(id) as CanvasNode, sources);
  const poster = data.video && (await makeVideoPoster(projectId, id, data.video, number(data.duration)));
  const posterFields = data.video && { posterUrl: null, ...poster, posterLocalPath: null };
  const params = readNodeParamKeys
    .filter(key => ['string', 'number'].includes(typeof data[key]))
    .map(key => [key, data[key]]);
  const generation = withoutUndefined({
    prompt: data.prompt ?? '',
    model: usableText(data.apiModel) ?? null,
    params: Object.fromEntries(params),
    modelName: usableText(data.modelName),
  });
  return { ...summary, media: { ...mediaOf(data), ...posterFields }, generation };
};

/** A layers node is done when its stack is. */
function runStateOf(data: CanvasNodeData): { status: string; error?: string } {
  const own = statusOf(data);
  if (data.nodeKind !== 'layers')
    return { status: own, error: own === 'error' ? usableText(data.errorMessage) : undefined };
  const { status, errors } = isRecord(data.layerStack) ? data.layerStack : {};
  if (status === 'error')
    return { status, error: usableText([errors].flat()[0]) ?? usableText(data.errorMessage) };
  return { status: (status === 'ready' || status === 'partial') && own === 'success' ? own : 'loading' };
}

export const status: CommandHandler = args => {
  const { data } = readNodeIdArg(args);
  const state = runStateOf(data);
  const media = mediaOf(data);
  const isShown = state.status === 'success' && (media.kind === 'video' || media.kind === 'image');
  return withoutUndefined({ ...state, media: isShown ? media : undefined });
};

/** Shows a node, and leaves the selection alone: the user's next run uses that. */
export const focus: CommandHandler = args => {
  const { id } = readNodeIdArg(args);
  requestNodeFocus(id);
  return { nodeId: id };
};
