import { createHash, createHmac, randomBytes } from 'node:crypto';

const version = '1';

export const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');

export interface SignedRequest {
  method: string;
  /** The path; its query is not signed. */
  path: string;
  /** Exactly the text that is sent; empty for GET. */
  body: string;
  identitySource: string;
  /** Unix seconds on the back end's clock. */
  timestamp: number;
}

/** The headers by which the admin back end knows that a request comes from this product and for whom. */
export function signatureHeaders(
  { method, path, body, identitySource, timestamp }: SignedRequest,
  secret: string,
): Record<string, string> {
  const nonce = randomBytes(16).toString('hex');
  const identity = sha256(identitySource);
  const fields = [version, method, path.split('?', 1)[0], timestamp, nonce, identity, sha256(body)];
  return {
    'X-Sig-Version': version,
    'X-Sig-Timestamp': String(timestamp),
    'X-Sig-Nonce': nonce,
    'X-Sig-Identity': identity,
    'X-Signature': createHmac('sha256', secret).update(fields.join('\n')).digest('hex'),
  };
}
