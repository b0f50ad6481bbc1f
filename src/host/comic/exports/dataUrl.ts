/** Fails when a file of so many bytes is too large. */
export type CheckSize = (bytes: number) => void;

/** Whether the part before the content says so. */
export const isBase64 = (source: string): boolean => /;\s*base64\s*$/i.test(source.split(',', 1)[0] ?? '');

/** Strict, since a damaged text would become a damaged file. */
function decodeBase64(payload: string, checkSize: CheckSize): Buffer {
  const text = payload.replace(/\s+/g, '');
  const digits = text.replace(/={1,2}$/, '');
  checkSize(Math.floor((digits.length * 3) / 4));
  const isPadded = digits.length === text.length || text.length % 4 === 0;
  if (digits.length % 4 === 1 || !isPadded || /[^A-Za-z0-9+/]/.test(digits))
    throw new Error('data URL 包含无效的 base64 内容');
  return Buffer.from(digits, 'base64');
}

function decodePercent(payload: string, checkSize: CheckSize): Buffer {
  checkSize(Math.ceil(payload.length / 3));
  if (/%(?![0-9a-f]{2})/i.test(payload)) throw new Error('data URL 包含无效的百分号编码');
  if (/\p{Surrogate}/u.test(payload)) throw new Error('data URL 包含无效的 Unicode 字符');
  const escaped = payload.replace(/[^ -~]+/g, encodeURIComponent);
  const characters = escaped.replace(/%(..)/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
  return Buffer.from(characters, 'latin1');
}

/** The bytes of a data URL. Whether they are too many is asked before they take any memory. */
export function decodeDataUrl(source: string, checkSize: CheckSize): Buffer {
  const comma = source.indexOf(',');
  if (comma < 0) throw new Error('data URL 缺少内容分隔符');
  const decode = isBase64(source) ? decodeBase64 : decodePercent;
  const bytes = decode(source.slice(comma + 1), checkSize);
  checkSize(bytes.length);
  return bytes;
}
