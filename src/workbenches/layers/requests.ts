import { shownImageOf } from '@/canvas/model/nodeContent';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { contentNode } from '@/canvas/view/results/besideSource';
import { isRecord } from '@/common/isRecord';
import { clampUnit } from '@/common/numbers';
import { currentProject } from '@/projects/open/openProject';
import { draftOfPicture } from '../pictureRuns/onPicture';
import type { LayerBox } from './stack/records';

/** The places that can ask for a new split, as the log names them. */
export const resplitEntries = {
  'box-select': '框选拆分',
  'split-layer': '继续拆此层',
  'side-panel': '图层面板',
  workbench: '图层工作台',
  'error-card': '失败卡片重试',
} as const;

export type ResplitEntry = keyof typeof resplitEntries;

/**
 * Asks to split a picture into a new layers node: all of it, the things in the regions, or those that the prompt
 * describes.
 */
export interface LayerSplitRequest {
  nodeId: string;
  imageUrl: string;
  maxLayers?: number;
  regions?: LayerBox[];
  prompt?: string;
}

/** Asks to split a layers node anew, or one more layer out of a layer or out of the background. */
export interface LayerResplitRequest {
  nodeId: string;
  mode: 'auto' | 'one';
  entry?: ResplitEntry;
  /** The name of the new layer. */
  name?: string;
  prompt?: string;
  /** The layer to split. Without it the background is split. */
  sourceLayerId?: string;
  maxLayers?: number;
  /** The box in fractions of the picture that is split: of the source layer's bitmap, if there is one. */
  bbox?: LayerBox;
}

export interface LayerEditRequest {
  nodeId: string;
  layerId: string;
  kind: 'repaint' | 'retext';
  /** The instruction for "repaint". */
  prompt?: string;
  /** The new words, for "retext". */
  text?: string;
}

/**
 * The place of the draft for a split of a picture, with the user's words and boxes. `editDraft` is that for a change of
 * a layer.
 */
export const splitDraft = (nodeId: string) => `layer-split/${currentProject()?.id}/${nodeId}`;
/** The place of the drawn boxes. It names the picture too, since a node may show several. */
export function boxesDraft(nodeId: string): string {
  const data = contentNode(nodeId)?.data;
  return `${splitDraft(nodeId)}/boxes${draftOfPicture(data, data && shownImageOf(data))}`;
}
export const editDraft = ({ nodeId, layerId, kind }: Pick<LayerEditRequest, 'nodeId' | 'layerId' | 'kind'>) =>
  `layer-edit/${currentProject()?.id}/${nodeId}/${layerId}/${kind}`;

const words = (value: unknown) => (typeof value === 'string' && value.trim()) || undefined;
const id = (value: unknown) => (typeof value === 'string' && value) || undefined;
const count = (value: unknown) => (Number.isInteger(value) && Number(value) > 0 ? Number(value) : undefined);

/** A box from outside input; nothing unless it is four fractions that enclose an area. */
export function parseBox(value: unknown): LayerBox | undefined {
  if (!Array.isArray(value) || value.length !== 4 || !value.every(Number.isFinite)) return undefined;
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = value.map(clampUnit);
  const box: LayerBox = [Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2)];
  return box[2] > box[0] && box[3] > box[1] ? box : undefined;
}

export function parseLayerSplitRequest(detail: unknown): LayerSplitRequest | undefined {
  if (!isRecord(detail)) return undefined;
  const nodeId = id(detail.nodeId);
  const imageUrl = id(detail.imageUrl);
  if (!nodeId || !imageUrl) return undefined;
  const boxes = Array.isArray(detail.regions) ? detail.regions.map(parseBox) : [];
  const regions = boxes.filter(box => box !== undefined);
  const rest = { maxLayers: count(detail.maxLayers), prompt: words(detail.prompt) };
  return { nodeId, imageUrl, ...withoutUndefined(rest), ...(regions.length > 0 && { regions }) };
}

export function parseLayerResplitRequest(detail: unknown): LayerResplitRequest | undefined {
  if (!isRecord(detail)) return undefined;
  const nodeId = id(detail.nodeId);
  const { mode, entry } = detail;
  if (!nodeId || (mode !== 'auto' && mode !== 'one')) return undefined;
  const rest = withoutUndefined({
    entry: typeof entry === 'string' && entry in resplitEntries ? (entry as ResplitEntry) : undefined,
    name: words(detail.name),
    prompt: words(detail.prompt),
    sourceLayerId: id(detail.sourceLayerId),
    maxLayers: count(detail.maxLayers),
    bbox: parseBox(detail.bbox),
  });
  if (mode === 'one' && !rest.bbox && !rest.prompt && !rest.name) return undefined;
  return { nodeId, mode, ...rest };
}

export function parseLayerEditRequest(detail: unknown): LayerEditRequest | undefined {
  if (!isRecord(detail)) return undefined;
  const nodeId = id(detail.nodeId);
  const layerId = id(detail.layerId);
  const prompt = words(detail.prompt);
  const text = words(detail.text);
  if (!nodeId || !layerId) return undefined;
  if (detail.kind === 'repaint' && prompt) return { nodeId, layerId, kind: 'repaint', prompt };
  if (detail.kind === 'retext' && text) return { nodeId, layerId, kind: 'retext', text };
  return undefined;
}
