import { isRecord } from '@/common/isRecord';
import { mapList } from './lists';
import { nodeKindFields } from './nodeKinds';
import type { CanvasNodeData } from './records';

/**
 * The fields of node data that belong to workbenches. Packages, the cloud and copies find media and node ids in them,
 * and the canvas's undo leaves them alone. A kind of node names its fields in its `nodeKind.ts`; those that any node
 * may have stand here.
 */

/** The field that names the outcomes of paid work that the node holds already. */
export const landedWorkField = 'landedWork';

/** A workbench's record with all that is derived from it. It has a history of its own, if any. */
const recordFields = (): readonly string[] => [
  landedWorkField,
  ...nodeKindFields,
  'depthVideo',
  'longStripActors',
  'lipSyncFaces',
  'cardAssets',
  'cardCrops',
  'retouchDraftOf',
];

/** A layers node shows its layers drawn together. */
const compositeFields: readonly string[] = ['image', 'thumbnail'];

/**
 * Changes that the user has prepared on a picture but not carried out, and the inputs from which a tool has made it.
 */
const pictureFields: readonly string[] = ['imageOverlay', 'elementEdit', 'imageToolRun', 'retouchInputs'];

/** Fields that belong to the picture or text that a run has made, and change with it. */
const resultFields: readonly string[] = [
  'promptReverse',
  'promptReverseCheckpoint',
  'promptReverseVariant',
  'promptReverseReadaptOf',
  'panoramaStatus',
  'panoramaStage',
  'panoramaSource',
  'panoramaCover',
  'panoramaWidth',
  'panoramaHeight',
  'panoramaIsEquirectangular',
  'panoramaNeedsReview',
  'panoramaError',
  'wideImageSource',
  'wideImageWidth',
  'wideImageHeight',
];

/** Fields that hold their record as JSON text. */
const jsonFields: ReadonlySet<string> = new Set([
  'directorDeskProject',
  'imageOverlay',
  'promptReverse',
  'promptReverseCheckpoint',
]);

export const workbenchResultFields = resultFields;

type MapText = (text: string, field: string) => string;

/** The value with each of its texts mapped, also those inside JSON text. What doesn't change keeps its identity. */
export function mapTexts<Value>(value: Value, map: MapText, field = ''): Value {
  if (typeof value === 'string') {
    return (jsonFields.has(field) ? mapJsonText(value, map) : map(value, field)) as Value;
  }
  if (Array.isArray(value)) return mapList(value, item => mapTexts(item, map, field)) as Value;
  if (typeof value !== 'object' || value === null) return value;
  let copy: Value | undefined;
  for (const key of Object.keys(value) as (keyof Value & string)[]) {
    const mapped = mapTexts(value[key], map, key);
    if (Object.is(mapped, value[key])) continue;
    copy ??= { ...value };
    copy[key] = mapped;
  }
  return copy ?? value;
}

function mapJsonText(text: string, map: MapText): string {
  let record: unknown;
  try {
    record = JSON.parse(text);
  } catch {
    return text;
  }
  const mapped = mapTexts(record, map);
  return mapped === record ? text : JSON.stringify(mapped);
}

function mapRecords(data: CanvasNodeData, map: MapText): CanvasNodeData {
  const fields = [...recordFields(), ...pictureFields, ...jsonFields].filter(field => field in data);
  const records = Object.fromEntries(fields.map(field => [field, data[field]]));
  const mapped = mapTexts(records, map);
  return mapped === records ? data : { ...data, ...mapped };
}

/** Addresses that name a stored medium wherever they stand. */
const isFile = (text: string) => /^(asset|corvane-package):\/\/|^data:(image|video|audio)\//.test(text);
/** A web address may as well be a link that the user has pasted: its field tells. */
const mediaFieldPattern = /(image|picture|video|audio|cover|pages|url|src|path|identifiedFor)$/i;
const isWebMedium = (text: string, field: string) =>
  /^(https?|blob):/.test(text) && field !== 'sourceUrl' && mediaFieldPattern.test(field);

/** Node data with every media address in its workbenches' records changed. */
export const mapWorkbenchMedia = (data: CanvasNodeData, change: (url: string) => string): CanvasNodeData =>
  mapRecords(data, (text, field) => (isFile(text) || isWebMedium(text, field) ? change(text) : text));

/**
 * The data as the canvas's undo may put them into a living node: a workbench's record isn't part of the canvas's steps. It
 * stays whole, and what was drawn over a picture stays as long as the picture does.
 */
export function keepWorkbenchRecords(restored: CanvasNodeData, current: CanvasNodeData): CanvasNodeData {
  const isStack = isRecord(current.layerStack);
  const isSamePicture = restored.image === current.image;
  const kept = [
    ...recordFields(),
    ...(isStack ? compositeFields : []),
    ...(isStack || isSamePicture ? pictureFields : []),
  ].filter(field => restored[field] !== current[field]);
  if (kept.length === 0) return restored;
  const data = { ...restored };
  for (const field of kept) {
    if (current[field] === undefined) delete data[field];
    else data[field] = current[field];
  }
  return data;
}
