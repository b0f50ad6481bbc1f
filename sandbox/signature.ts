import { createHash, createHmac, randomUUID, timingSafeEqual } from 'node:crypto';
import type { SandboxRequest } from './router';

/** The key with which the studio and the sandbox's admin back end sign. It protects nothing but practice data. */
export const sandboxSigningSecret = 'sandbox-signing-secret';

const allowedSkewSeconds = 300;
const sha256 = (text: string | Buffer) => createHash('sha256').update(text).digest('hex');

export interface SignatureFault {
  code: string;
  message: string;
  /** The back end's clock in Unix seconds. */
  serverTime?: number;
}

type Signed = Pick<SandboxRequest, 'method' | 'path' | 'body'>;

function signatureOf({ method, path, body }: Signed, header: (name: string) => string | undefined): Buffer {
  const text = [
    header('x-sig-version'),
    method,
    path,
    header('x-sig-timestamp'),
    header('x-sig-nonce'),
    header('x-sig-identity'),
    sha256(method === 'GET' ? '' : body),
  ].join('\n');
  return createHmac('sha256', sandboxSigningSecret).update(text).digest();
}

/** The headers with which the web back end signs in the place of its page, which can't keep a secret. */
export function signingHeaders(request: Signed, identitySource: string, now: number): Record<string, string> {
  const headers: Record<string, string> = {
    'x-sig-version': 'v1',
    'x-sig-timestamp': String(now),
    'x-sig-nonce': randomUUID(),
    'x-sig-identity': sha256(identitySource),
  };
  return { ...headers, 'x-signature': signatureOf(request, name => headers[name]).toString('hex') };
}

/**
 * Why the back end doesn't take a request's signature, or nothing when it does. Written from the back end's side on
 * purpose, so that a fault in the studio's signing shows.
 */
export function signatureFault(
  { method, path, headers, body }: SandboxRequest,
  { now, usedNonces }: { now: number; usedNonces: Set<string> },
): SignatureFault | undefined {
  const header = (name: string) => String(headers[name] ?? '');
  const timestamp = header('x-sig-timestamp');
  const nonce = header('x-sig-nonce');
  const expected = signatureOf({ method, path, body }, header);
  const given = Buffer.from(header('x-signature'), 'hex');
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) {
    return { code: 'BAD_SIGNATURE', message: '签名不正确' };
  }
  if (Math.abs(Number(timestamp) - now) > allowedSkewSeconds) {
    return { code: 'TIMESTAMP_SKEW', message: '时间偏差过大', serverTime: now };
  }
  if (usedNonces.has(nonce)) return { code: 'NONCE_USED', message: '请求已处理过' };
  usedNonces.add(nonce);
  return undefined;
}

/** Whether the signed identity is this one. */
export const isSignedAs = ({ headers }: SandboxRequest, identitySource: string): boolean =>
  headers['x-sig-identity'] === sha256(identitySource);
