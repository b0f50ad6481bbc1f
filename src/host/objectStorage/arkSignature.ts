import { createHmac } from 'node:crypto';
import { sha256 } from '../cloud/signature';

const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest();

export interface ArkRequest {
  method: string;
  address: URL;
  body: string;
}

export interface ArkKeys {
  accessKeyId: string;
  secretAccessKey: string;
  region: string;
}

/** The headers with which the platform takes a request, signed with a key for this day, region and service. */
export function signArkRequest({ method, address, body }: ArkRequest, keys: ArkKeys): Record<string, string> {
  const time = new Date().toISOString().replace(/[-:]|\.\d+/g, '');
  const bodyHash = sha256(body);
  // In the order of their names, as the signature wants them.
  const signed = {
    'content-type': 'application/json',
    host: address.host,
    'x-content-sha256': bodyHash,
    'x-date': time,
  };
  const signedHeaders = Object.keys(signed).join(';');
  const parameters = [...address.searchParams].map(pair => pair.map(encodeURIComponent).join('=')).sort();
  const requestText = [
    method,
    address.pathname,
    parameters.join('&'),
    ...Object.entries(signed).map(([name, value]) => `${name}:${value}`),
    '',
    signedHeaders,
    bodyHash,
  ].join('\n');

  const scope = [time.slice(0, 8), keys.region, 'ark', 'request'];
  const credential = [keys.accessKeyId, ...scope].join('/');
  const textToSign = ['HMAC-SHA256', time, scope.join('/'), sha256(requestText)].join('\n');
  const key = scope.reduce<string | Buffer>(hmac, keys.secretAccessKey);
  const signature = hmac(key, textToSign).toString('hex');
  return {
    ...signed,
    authorization: `HMAC-SHA256 Credential=${credential}, SignedHeaders=${signedHeaders}, Signature=${signature}`,
  };
}
