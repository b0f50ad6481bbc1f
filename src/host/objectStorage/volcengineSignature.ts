import { createHmac } from 'node:crypto';
import { sha256 } from '../cloud/signature';

const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest();

export interface VolcengineKeys {
  accessKeyId: string;
  accessKeySecret: string;
  region: string;
}

interface VolcengineRequest {
  method: string;
  address: URL;
  /** All of them are signed. */
  headers: Record<string, string>;
  /** The body's SHA-256, or a service's own word for a body that isn't signed. */
  bodyHash: string;
}

const services = {
  ark: { algorithm: 'HMAC-SHA256', prefix: 'x-' },
  tos: { algorithm: 'TOS4-HMAC-SHA256', prefix: 'x-tos-' },
};

/** The headers with which a service takes a request, signed with a key for this day, region and service. */
export function signVolcengineRequest(
  service: keyof typeof services,
  { method, address, headers, bodyHash }: VolcengineRequest,
  { accessKeyId, accessKeySecret, region }: VolcengineKeys,
): Record<string, string> {
  const { algorithm, prefix } = services[service];
  const time = new Date().toISOString().replace(/[-:]|\.\d+/g, '');
  const signed: Record<string, string> = {
    ...headers,
    host: address.host,
    [`${prefix}content-sha256`]: bodyHash,
    [`${prefix}date`]: time,
  };
  const names = Object.keys(signed).sort();
  const parameters = [...address.searchParams].map(pair => pair.map(encodeURIComponent).join('=')).sort();
  const requestText = [
    method,
    address.pathname,
    parameters.join('&'),
    ...names.map(name => `${name}:${signed[name]}`),
    '',
    names.join(';'),
    bodyHash,
  ].join('\n');

  const scope = [time.slice(0, 8), region, service, 'request'];
  const textToSign = [algorithm, time, scope.join('/'), sha256(requestText)].join('\n');
  const signature = hmac(scope.reduce<string | Buffer>(hmac, accessKeySecret), textToSign).toString('hex');
  const credential = [accessKeyId, ...scope].join('/');
  return {
    ...signed,
    authorization: `${algorithm} Credential=${credential}, SignedHeaders=${names.join(';')}, Signature=${signature}`,
  };
}
