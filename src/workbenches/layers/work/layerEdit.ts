import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import type { LayerEditRequest } from '../requests';
import type { Layer } from '../stack/records';

/**
 * The edit of a layer by a model, under way or interrupted. The layer is painted first and then cut out, and both are
 * paid for. A painting whose cutting out has failed is kept, and a repeated edit goes on from it.
 */
export interface LayerEdit {
  /** The edit's name in messages to the user. */
  name: string;
  layerId: string;
  kind: LayerEditRequest['kind'];
  words: string;
  /** The bitmap that the edit began with. */
  fromImage: string;
  /** The model that the edit was ordered from, so that a restarted studio asks the same one. */
  modelId?: string;
  imageSize?: string;
  paintedImage?: string;
  /** Why the edit has failed, until the user has dismissed the message. */
  failure?: string;
  /**
   * The node at work, as `workOn` names it; present while the edit goes on. By this a copy of the node knows that the
   * edit isn't its own.
   */
  atWork?: string;
}

export const wordsOf = ({ kind, prompt = '', text = '' }: LayerEditRequest): string =>
  kind === 'retext' ? text : prompt;

export const workOn = (nodeId: string) => `on ${nodeId}`;

export const readLayerEdit = ({ layerEdit }: CanvasNodeData): LayerEdit | undefined =>
  isRecord(layerEdit) ? (layerEdit as unknown as LayerEdit) : undefined;

/** The earlier edit whose painting a new one can go on from. Only while the layer still has the same bitmap. */
export function findPainting(
  data: CanvasNodeData | undefined,
  { id, image }: Layer,
  kind: LayerEditRequest['kind'],
): LayerEdit | undefined {
  const edit = data && readLayerEdit(data);
  const isMeant = edit?.layerId === id && edit.kind === kind && edit.fromImage === image;
  return isMeant && edit.paintedImage && !edit.atWork ? edit : undefined;
}
