/*
 * Rebuilds a request's signature, from the canonical text over its hash to a keyed digest, and
 * compares it with the one in the `Authorization` header. A header of another form, a foreign
 * access key or a body hash that doesn't fit gives false before that.
 */
import { createHash, createHmac } from 'node:crypto';
import type { SandboxRequest } from '../router';

/** The keys of a user who has a bucket and an asset library of their own overseas. */
export const practiceKeys = { accessKeyId: 'AKPRACTICE', accessKeySecret: 'practice-secret' };

const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex');
const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest();

/** Whether a request is signed with the practice keys, as Volcengine's services ask for it. */
export function hasVolcengineSignature({ method, path, query, headers, body }: SandboxRequest): boolean {
  const header = (name: string) => String(headers[name] ?? '');
  const [, algorithm, accessKeyId, scope = '', signedHeaders = '', signature] =
    /^(\S+) Credential=([^/]+)\/([^,]+), SignedHeaders=([^,]+), Signature=(\w+)$/.exec(
      header('authorization'),
    ) ?? [];
  if (accessKeyId !== practiceKeys.accessKeyId) return false;

  const bodyHash = header('x-content-sha256') || header('x-tos-content-sha256');
  if (bodyHash !== 'UNSIGNED-PAYLOAD' && bodyHash !== sha256(body)) return false;
  const parameters = [...query].map(pair => pair.map(encodeURIComponent).join('=')).sort();
  const requestText = [
    method,
    decodeURIComponent(path).split('/').map(encodeURIComponent).join('/'),
    parameters.join('&'),
    ...signedHeaders.split(';').map(name => `${name}:${header(name)}`),
    '',
    signedHeaders,
    bodyHash,
  ].join('\n');
  const time = header('x-date') || header('x-tos-date');
  // Each part of the scope is digested with the result before it as the key, starting from the
  // secret, so four parts take four rounds. That is why `hmac` takes the key first and returns raw
  // bytes.
  const key = scope.split('/').reduce<string | Buffer>(hmac, practiceKeys.accessKeySecret);
  return hmac(key, [algorithm, time, scope, sha256(requestText)].join('\n')).toString('hex') === signature;
}
