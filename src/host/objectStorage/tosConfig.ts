import { z } from 'zod';
import type { TosConfig } from '@/common/bridge/objectStorageApi';

const text = z.string().trim().min(1);
const optionalText = text.optional().catch(undefined);

const tosConfig = z.object({
  accessKeyId: text,
  accessKeySecret: text,
  bucket: text,
  region: text,
  endpoint: optionalText,
  prefix: optionalText,
});

/** The configuration without blanks around its values, or null when it lacks one that an upload needs. */
export const normalizeTosConfig = (given: unknown): TosConfig | null =>
  tosConfig.safeParse(given).data ?? null;

/** The bucket that the host's environment names. */
export function readTosEnvConfig(environment = process.env): TosConfig | null {
  const read = (name: string) => environment[`TOS_${name}`] || environment[`VOLCENGINE_TOS_${name}`];
  return normalizeTosConfig({
    accessKeyId: read('ACCESS_KEY_ID'),
    accessKeySecret: read('ACCESS_KEY_SECRET'),
    bucket: read('BUCKET'),
    region: read('REGION'),
    endpoint: read('ENDPOINT'),
    prefix: read('PREFIX'),
  });
}
