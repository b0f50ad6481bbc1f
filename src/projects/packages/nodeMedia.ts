import { mapList } from '@/canvas/model/lists';
import { mediaListFields, referenceListFields, singleMediaFields } from '@/canvas/model/mediaFields';
import type { CanvasNodeData } from '@/canvas/model/records';
import { mapWorkbenchMedia } from '@/canvas/model/workbenchFields';
import { isRecord } from '@/common/isRecord';
import { isUsableText } from '@/common/texts';

type Fields = Record<string, unknown>;
type ChangeUrl = (url: string) => string;

function mapFields(record: Fields, fields: readonly string[], change: ChangeUrl): Fields {
  let mapped = record;
  for (const field of fields) {
    const value = record[field];
    const next = isUsableText(value) ? change(value) : value;
    if (next !== value) mapped = { ...mapped, [field]: next };
  }
  return mapped;
}

function mapItems(list: unknown, map: (item: Fields) => Fields): unknown[] {
  return Array.isArray(list) ? mapList(list, item => (isRecord(item) ? map(item) : item)) : [];
}

/** The record with one field set; the record itself when the field has that value. */
function withField(record: Fields, field: string, value: unknown): Fields {
  return record[field] === value ? record : { ...record, [field]: value };
}

/** Each list of records with the fields in which its items hold media. */
const itemLists = [
  ['references', ['imageUrl']],
  ['mentionedAssets', ['imageUrl']],
  ['comfyuiOutputAssets', ['url']],
] as const;

/** Node data with every media address changed. When none changes, the data come back themselves. */
export function mapMediaUrls(data: CanvasNodeData, change: ChangeUrl): CanvasNodeData {
  // The addresses of the last run belong to its channel, which can't read a package.
  const keptLists: readonly string[] = isUsableText(data.apiRefChannel) ? referenceListFields : [];
  let mapped = mapFields(data, singleMediaFields, change);
  for (const field of mediaListFields) {
    const list = data[field];
    if (!Array.isArray(list) || keptLists.includes(field)) continue;
    mapped = withField(
      mapped,
      field,
      mapList(list as unknown[], item => (isUsableText(item) ? change(item) : item)),
    );
  }
  for (const [field, fields] of itemLists) {
    if (Array.isArray(data[field])) {
      mapped = withField(
        mapped,
        field,
        mapItems(data[field], item => mapFields(item, fields, change)),
      );
    }
  }
  if (isRecord(data.previousResult))
    mapped = withField(mapped, 'previousResult', mapMediaUrls(data.previousResult, change));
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

/** The addresses that may be a node's own medium, the likeliest first. */
export function listPrimaryUrls(data: CanvasNodeData): string[] {
  const images = Array.isArray(data.images) ? data.images : [];
  const chosen = Math.max(0, Math.min(data.selectedImageIndex ?? 0, images.length - 1));
  const outputs = Array.isArray(data.comfyuiOutputAssets) ? data.comfyuiOutputAssets : [];
  const candidates = [
    data.image,
    images[chosen],
    ...images,
    data.video,
    data.audio,
    data.assetUrl,
    data.url,
    data.panoramaSource,
    data.wideImageSource,
    data.panoramaCover,
    data.director3dBackground,
    data.comfyuiInputImage,
    ...outputs.map(output => output?.url),
  ];
  return candidates.filter(isUsableText);
}
