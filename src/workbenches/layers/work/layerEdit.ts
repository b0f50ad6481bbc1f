import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import type { LayerEditRequest } from '../requests';
import type { Layer } from '../stack/records';

/**
 * The edit of a layer that a model is at work on, or was when something cut it off. A layer is painted first and cut out
 * then, and each is paid for: a painting that lacks only the cutting out is kept, and the same edit goes on from it.
 */
export interface LayerEdit {
  /** In the user's words. */
  name: string;
  layerId: string;
  kind: LayerEditRequest['kind'];
  words: string;
  /** The bitmap that it is to change. */
  fromImage: string;
  /** With what it was ordered: whoever goes on after a restart asks for the same. */
  modelId?: string;
  imageSize?: string;
  paintedImage?: string;
  /** Why it has failed, until the user has put that away. */
  failure?: string;
  /** While it goes on: the node, in words that a copy of the node doesn't take for its own. */
  atWork?: string;
}

export const wordsOf = ({ kind, prompt = '', text = '' }: LayerEditRequest): string =>
  kind === 'retext' ? text : prompt;

export const workOn = (nodeId: string) => `on ${nodeId}`;

export const readLayerEdit = ({ layerEdit }: CanvasNodeData): LayerEdit | undefined =>
  isRecord(layerEdit) ? (layerEdit as unknown as LayerEdit) : undefined;

/** What an edit of this kind can go on from, as long as the layer is what it was. */
export function findPainting(
  data: CanvasNodeData | undefined,
  { id, image }: Layer,
  kind: LayerEditRequest['kind'],
): LayerEdit | undefined {
  const edit = data && readLayerEdit(data);
  const isMeant = edit?.layerId === id && edit.kind === kind && edit.fromImage === image;
  return isMeant && edit.paintedImage && !edit.atWork ? edit : undefined;
}
