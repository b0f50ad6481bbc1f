import { attempt } from '@/common/attempt';
import { isRecord } from '@/common/isRecord';
import { mapList, mapRecord } from './lists';
import { fieldsHolding, fieldsOf } from './nodeFields';
import { nodeKindFields } from './nodeKinds';
import type { CanvasNodeData } from './records';

/** Workbenches' records in nodes of any kind. */
const sharedRecords = fieldsOf('record');
const recordFields = () => [...sharedRecords, ...nodeKindFields];
const pictureFields = fieldsOf('picture');

/** A layers node shows its layers drawn together. */
const compositeFields: readonly string[] = ['image', 'thumbnail'];

const jsonFields: ReadonlySet<string> = new Set(fieldsHolding('json'));

type MapText = (text: string, field: string) => string;

/** The value with each of its texts mapped, also those inside JSON text. What doesn't change keeps its identity. */
export function mapTexts<Value>(value: Value, map: MapText, field = ''): Value {
  if (typeof value === 'string') {
    return (jsonFields.has(field) ? mapJsonText(value, map) : map(value, field)) as Value;
  }
  if (Array.isArray(value)) return mapList(value, item => mapTexts(item, map, field)) as Value;
  if (typeof value !== 'object' || value === null) return value;
  return mapRecord(value, (inner, key) => mapTexts(inner, map, key));
}

function mapJsonText(text: string, map: MapText): string {
  const record: unknown = attempt(() => JSON.parse(text));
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
