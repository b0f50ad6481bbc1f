import type { TosConfig } from '@/common/bridge/objectStorageApi';
import { isRecord } from '@/common/isRecord';
import { credentialNames, readJsonSetting, settingsKeys } from '@/common/settings';
import { readCredential } from '@/platform/credentials';

/** The user's own object storage, which the overseas platform can read. */
export interface OverseasTosConfig extends Required<TosConfig> {
  /** The virtual-portrait asset group. */
  portraitGroupId: string;
  projectName: string;
}

const plainFields = [
  'accessKeyId',
  'bucket',
  'region',
  'endpoint',
  'prefix',
  'portraitGroupId',
  'projectName',
] as const;

/** What is stored, complete or not. */
export function readOverseasTosConfigDraft(): OverseasTosConfig {
  const stored = readJsonSetting(settingsKeys.overseasStorage, isRecord, {});
  const texts = plainFields.map(name => [name, typeof stored[name] === 'string' ? stored[name] : '']);
  const secret = readCredential(credentialNames.overseasStorageSecret) ?? '';
  return { ...Object.fromEntries(texts), accessKeySecret: secret };
}

/** Nothing while a field that every upload needs is missing. */
export function readOverseasTosConfig(): OverseasTosConfig | undefined {
  const config = readOverseasTosConfigDraft();
  const { accessKeyId, accessKeySecret, bucket, region } = config;
  const ownName = `${bucket}.`;
  const endpoint = config.endpoint.toLowerCase().startsWith(ownName.toLowerCase())
    ? config.endpoint.slice(ownName.length)
    : config.endpoint;
  const isComplete = [accessKeyId, accessKeySecret, bucket, region, endpoint].every(Boolean);
  return isComplete ? { ...config, endpoint } : undefined;
}

/** Whether the platform can read an address because it lies in the user's bucket. */
export function isInOverseasBucket(url: string, { bucket, endpoint }: OverseasTosConfig): boolean {
  if (!/^https?:/.test(url) || !URL.canParse(url)) return false;
  const { host, pathname } = new URL(url);
  const place = endpoint.replace(/^https?:\/\//, '').replace(/\/.*$/, '');
  return host === `${bucket}.${place}` || (host === place && pathname.startsWith(`/${bucket}/`));
}
