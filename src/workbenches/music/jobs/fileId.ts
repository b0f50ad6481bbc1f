import { isRecord } from '@/common/isRecord';
import type { GatewayTaskStatus } from '@/models/tasks/gatewayTask';

const idNames = [
  'file_id',
  'fileId',
  'feature_id',
  'featureId',
  'cover_feature_id',
  'coverFeatureId',
  'upload_id',
  'uploadId',
  'id',
];

const missing = '上游未返回文件 ID';

/** Long numbers become texts: read as numbers, they would lose their last digits. Texts are matched to be left alone. */
const keepLongNumbers = (json: string): string =>
  json.replace(/"(?:[^"\\]|\\.)*"|-?\d{16,}(?![\d.eE])/g, part =>
    part.startsWith('"') ? part : `"${part}"`,
  );

function parse(text: string): unknown {
  try {
    return JSON.parse(keepLongNumbers(text));
  } catch {
    return text;
  }
}

const idTextOf = (value: unknown): string =>
  typeof value === 'string' || Number.isFinite(value) ? String(value).trim() : '';

/** The id that an upload or a preparation has ended with. */
export function extractUpstreamFileId({ results = [] }: Pick<GatewayTaskStatus, 'results'>): string {
  const text = results.map(result => result.text?.trim()).find(Boolean);
  if (!text) throw new Error(missing);
  const value = parse(text);
  if (typeof value === 'number' || typeof value === 'boolean') return text;
  const id = isRecord(value)
    ? idNames.map(name => idTextOf(value[name])).find(Boolean)
    : typeof value === 'string' && value.trim();
  if (!id) throw new Error(missing);
  return id;
}
