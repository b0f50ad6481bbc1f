import { sha256Hex } from '@/common/contentHash';
import { isRecord } from '@/common/isRecord';

const byName = ([a]: [string, unknown], [b]: [string, unknown]) => (a < b ? -1 : 1);

/** Tells whether a save would change anything: when it was made, what this device lacks and the order of fields don't. */
export function digestOfProject({ timestamp: _, ...project }: Record<string, unknown>): Promise<string> {
  const text = JSON.stringify(project, (name, value) => {
    if (name === 'mediaMissing') return undefined;
    return isRecord(value) ? Object.fromEntries(Object.entries(value).sort(byName)) : value;
  });
  return sha256Hex(new TextEncoder().encode(text));
}

export const mediaHashesIn = (content: string): string[] => [
  ...new Set(content.match(/(?<=asset:\/\/)[a-f0-9]{64}/g)),
];
