import type { TosConfig } from '@/common/bridge/objectStorageApi';
import { isRecord } from '@/common/isRecord';
import { credentialNames, readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { readCredential, saveCredential } from '@/platform/credentials';

/** The user's own object storage, which the overseas platform can read. */
export interface OverseasTosConfig extends Required<TosConfig> {
  /** The virtual-portrait asset group. */
  portraitGroupId: string;
  projectName: string;
}

/** Every field as a text; what is missing is empty. */
export function toOverseasTosConfig(given: Record<string, unknown>): OverseasTosConfig {
  const text = (name: keyof OverseasTosConfig) => String(given[name] ?? '').trim();
  return {
    accessKeyId: text('accessKeyId'),
    accessKeySecret: text('accessKeySecret'),
    bucket: text('bucket'),
    region: text('region'),
    endpoint: text('endpoint'),
    prefix: text('prefix'),
    portraitGroupId: text('portraitGroupId'),
    projectName: text('projectName'),
  };
}

/** What is stored, complete or not. */
export function readOverseasTosConfigDraft(): OverseasTosConfig {
  const stored = readJsonSetting(settingsKeys.overseasStorage, isRecord, {});
  return toOverseasTosConfig({
    ...stored,
    accessKeySecret: readCredential(credentialNames.overseasStorageSecret),
  });
}

export async function writeOverseasTosConfig({
  accessKeySecret,
  ...plain
}: OverseasTosConfig): Promise<void> {
  if (!writeJsonSetting(settingsKeys.overseasStorage, plain)) throw new Error('The settings store is full');
  await saveCredential(credentialNames.overseasStorageSecret, accessKeySecret);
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
