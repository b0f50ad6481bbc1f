import { mapList, mapRecord } from '@/canvas/model/lists';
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

/** Node data with every media address changed. When none changes, the data come back themselves. */
export function mapMediaUrls(data: CanvasNodeData, change: (url: string) => string): CanvasNodeData {
  // The addresses of the last run belong to its channel, which can't read a package.
  const keptFields = isUsableText(data.apiRefChannel) ? fieldsOf('sent') : [];
  const mapText: MapValue = value => (isUsableText(value) ? change(value) : value);
  const mapItem: MapValue = item =>
    isRecord(item)
      ? mapRecord(item, (value, field) => (itemFields.includes(field) ? mapText(value) : value))
      : mapText(item);
  const mapped = mapRecord(data, (value, field) => {
    if (mediumFields.includes(field)) return mapText(value);
    if (field === 'previousResult') return isRecord(value) ? mapMediaUrls(value, change) : value;
    const isList = Array.isArray(value) && listFields.includes(field) && !keptFields.includes(field);
    return isList ? mapList(value, mapItem) : value;
  });
  return mapWorkbenchMedia(mapped, change);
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
