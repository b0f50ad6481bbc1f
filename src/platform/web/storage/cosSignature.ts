/*
 * Builds an object's address and signs it for one method and one span of time. The signature
 * covers the method, the raw key and the host, so changing one of them calls for a new address.
 */
import { toHex } from '@/common/contentHash';
import type { BucketAccess } from '@/common/storageCredential';

const publicEndpoint = 'https://{Bucket}.cos.{Region}.myqcloud.com';

const utf8 = (text: string) => new TextEncoder().encode(text);

/**
 * Answers hex text, not bytes, because the first result serves as the text secret of the second
 * call.
 */
async function hmac(secret: string, text: string): Promise<string> {
  const key = await crypto.subtle.importKey('raw', utf8(secret), { name: 'HMAC', hash: 'SHA-1' }, false, [
    'sign',
  ]);
  return toHex(await crypto.subtle.sign('HMAC', key, utf8(text)));
}

/** Where an object lies. Only that of a public bucket can be read there without a signature. */
export function objectAddress(
  { bucket, region, addressTemplate = publicEndpoint }: BucketAccess,
  key: string,
): string {
  const base = addressTemplate.replace('{Bucket}', bucket).replace('{Region}', region);
  // Escapes each segment but keeps the slashes: "a b/c.png" becomes "a%20b/c.png".
  return `${base}/${key.split('/').map(encodeURIComponent).join('/')}`;
}

/** An address that allows one method on one object between two moments, in Unix seconds. */
export async function signObjectAddress(
  access: BucketAccess,
  method: 'GET' | 'PUT',
  key: string,
  [from, until]: [from: number, until: number],
): Promise<string> {
  const { tmpSecretId, tmpSecretKey, sessionToken } = access.credentials;
  const address = new URL(objectAddress(access, key));
  const time = `${from};${until}`;
  // The key stands here unescaped, unlike in the address. The empty third entry matches the empty
  // parameter list below, and the last one gives the closing line break.
  const request = [method.toLowerCase(), `/${key}`, '', `host=${encodeURIComponent(address.host)}`, ''];
  const requestHash = toHex(await crypto.subtle.digest('SHA-1', utf8(request.join('\n'))));
  address.search = String(
    new URLSearchParams({
      'q-sign-algorithm': 'sha1',
      'q-ak': tmpSecretId,
      'q-sign-time': time,
      'q-key-time': time,
      'q-header-list': 'host',
      'q-url-param-list': '',
      'q-signature': await hmac(await hmac(tmpSecretKey, time), ['sha1', time, requestHash, ''].join('\n')),
      'x-cos-security-token': sessionToken,
    }),
  );
  return address.href;
}
