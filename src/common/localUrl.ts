/**
 * The bytes of a base64 data URL. Strict, since a shortened or damaged text would otherwise become a damaged file.
 */
export function base64DataUrlToBlob(dataUrl: string): Blob {
  if (typeof dataUrl !== 'string' || !dataUrl) throw new Error('Invalid base64 input: not a string');
  const comma = dataUrl.indexOf(',');
  if (comma < 0) throw new Error('Invalid base64 format: missing data part');
  const type = /^[^:]*:([^;]*);/.exec(dataUrl.slice(0, comma))?.[1] ?? 'application/octet-stream';
  const payload = dataUrl
    .slice(comma + 1)
    .replace(/\s|%0A|%20/g, '')
    .replace(/%2B/g, '+')
    .replace(/%2F/g, '/')
    .replace(/%3D/g, '=');
  if (payload.length < 4) throw new Error('Invalid base64 data: too short or empty');
  if (/…|\.\.\./.test(payload)) throw new Error('Invalid base64 data: appears to be truncated');
  if (/[^A-Za-z0-9+/=]/.test(payload)) {
    throw new Error('Invalid base64 data: contains non-base64 characters');
  }
  return new Blob([decodeBase64(payload)], { type });
}

function decodeBase64(payload: string): Uint8Array<ArrayBuffer> {
  try {
    const characters = atob(payload);
    const bytes = new Uint8Array(characters.length);
    for (let index = 0; index < bytes.length; index++) bytes[index] = characters.charCodeAt(index);
    return bytes;
  } catch (error) {
    throw new Error(`Failed to decode base64: ${(error as Error).message || 'unknown error'}`);
  }
}

/** The bytes behind a data: or blob: URL. */
export async function localUrlToBlob(url: string): Promise<Blob> {
  if (!/^(data|blob):/.test(url)) throw new Error(`不支持的本地素材地址：${url.slice(0, 16)}`);
  try {
    if (url.startsWith('blob:')) return await (await fetch(url)).blob();
    const [, type, text] = /^data:([^,]*),(.*)$/s.exec(url) ?? [];
    if (type === undefined || text === undefined || type.endsWith(';base64')) return base64DataUrlToBlob(url);
    return new Blob([decodeURIComponent(text)], { type: type.split(';')[0] });
  } catch (error) {
    throw new Error('素材文件无法读取', { cause: error });
  }
}
