/*
 * Recomputes the signature of an object's request from its `q-` query fields and compares the two.
 * The times are only signed text here; `faultOf` in the grants checks whether they have passed.
 */
import { createHash, createHmac } from 'node:crypto';
import type { SandboxRequest } from '../router';

const hmac = (key: string, text: string) => createHmac('sha1', key).update(text).digest('hex');

/** Whether the address of an object carries the signature that Tencent COS asks for. */
export function hasCosSignature({ method, query, headers }: SandboxRequest, key: string, secretKey: string) {
  const field = (name: string) => query.get(`q-${name}`) ?? '';
  const signedHeaders = field('header-list').split(';').filter(Boolean);
  const headerText = signedHeaders.map(name => `${name}=${encodeURIComponent(String(headers[name]))}`);
  // The empty third entry stands where COS puts the query parameters, so none of them are signed;
  // the last one gives the closing line break.
  const requestText = [method.toLowerCase(), `/${key}`, '', headerText.join('&'), ''].join('\n');
  const requestHash = createHash('sha1').update(requestText).digest('hex');
  const text = ['sha1', field('sign-time'), requestHash, ''].join('\n');
  return field('signature') === hmac(hmac(secretKey, field('key-time')), text);
}
