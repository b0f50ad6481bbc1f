import { sortedFields } from '@/common/canonicalJson';
import { sha256OfText } from '@/common/contentHash';

/** Tells whether a save would change anything: when it was made, what this device lacks and the order of fields don't. */
export function digestOfProject({
  timestamp: _time,
  savedBy: _saves,
  ...project
}: Record<string, unknown>): Promise<string> {
  const text = JSON.stringify(project, (name, value) =>
    name === 'mediaMissing' ? undefined : sortedFields(value),
  );
  return sha256OfText(text);
}

export const mediaHashesIn = (content: string): string[] => [
  ...new Set(content.match(/(?<=asset:\/\/)[a-f0-9]{64}/g)),
];
