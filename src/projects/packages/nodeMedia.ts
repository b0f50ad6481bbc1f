import { mapList } from '@/canvas/model/lists';
import { fieldsHolding, fieldsOf } from '@/canvas/model/nodeFields';
import type { CanvasNodeData } from '@/canvas/model/records';
import { mapWorkbenchMedia } from '@/canvas/model/workbenchFields';
import { isRecord } from '@/common/isRecord';
import { isUsableText } from '@/common/texts';

type MapValue = (value: unknown) => unknown;

const mediumFields = fieldsHolding('medium');
/** Lists of addresses, or of records that hold some. */
const listFields = [...fieldsHolding('media', 'records'), 'comfyuiOutputAssets'];
const itemFields = ['imageUrl', 'videoUrl', 'audioUrl', 'url'];

/** The record with some fields mapped; the record itself when they keep their values. */
function mapFields<Fields extends Record<string, unknown>>(
  record: Fields,
  fields: readonly string[],
  map: MapValue,
): Fields {
  const changed = fields.flatMap(field => {
    const value = map(record[field]);
    return value === record[field] ? [] : [[field, value]];
  });
  return changed.length > 0 ? { ...record, ...Object.fromEntries(changed) } : record;
}

/** Node data with every media address changed. When none changes, the data come back themselves. */
export function mapMediaUrls(data: CanvasNodeData, change: (url: string) => string): CanvasNodeData {
  // The addresses of the last run belong to its channel, which can't read a package.
  const keptFields = isUsableText(data.apiRefChannel) ? fieldsOf('sent') : [];
  const mapText: MapValue = value => (isUsableText(value) ? change(value) : value);
  const mapItem: MapValue = item => (isRecord(item) ? mapFields(item, itemFields, mapText) : mapText(item));
  const mapItems: MapValue = list => (Array.isArray(list) ? mapList(list, mapItem) : list);
  const mapPrevious: MapValue = result => (isRecord(result) ? mapMediaUrls(result, change) : result);
  const lists = listFields.filter(field => !keptFields.includes(field));
  const mapped = mapFields(mapFields(data, mediumFields, mapText), lists, mapItems);
  return mapWorkbenchMedia(mapFields(mapped, ['previousResult'], mapPrevious), change);
}

/** Every media address in the data, each once. */
export function listMediaUrls(data: CanvasNodeData): string[] {
  const urls = new Set<string>();
  mapMediaUrls(data, url => {
    urls.add(url);
    return url;
  });
  return [...urls];
}
