/*
 * Keeps the published experts as one JSON file under the agent's home. The etag saved there by the
 * last run is handed to syncList with the address and the schema, and the callback replaces the
 * file with the new list and its etag.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { failedAt } from '@/common/errors';
import { writeWholeFile } from '../../storage/replaceFile';
import { distributionAddress } from './distribution';
import { type SyncOptions, type SyncOutcome, syncList } from './publishedList';

/**
 * One letter or digit, then up to 63 letters, digits, underscores or hyphens. Dots and slashes
 * can't occur.
 */
export const expertId = /^[a-z0-9][\w-]{0,63}$/i;

/**
 * Refuses blank text but doesn't trim: " a " passes with its spaces.
 */
const words = z.string().refine(text => text.trim() !== '');

const model = z.object({
  provider: words,
  model: words,
  reasoningEffort: words.optional(),
  maxTokens: z.int().positive().optional(),
});

/**
 * Lenient only in places: a blank icon becomes "bot", a null model becomes undefined, and anything
 * but a literal false, even 0, counts as enabled. A bad id or version fails the whole list.
 */
const expertRecord = z.object({
  id: z.string().regex(expertId),
  name: words,
  icon: words.catch('bot'),
  description: words,
  persona: words,
  mode: z.enum(['one-shot', 'continuable']),
  backend: z.enum(['spawn', 'fork']),
  enabled: z
    .unknown()
    .optional()
    .transform(value => value !== false),
  version: z.int().nonnegative(),
  model: model
    .nullish()
    .transform(value => value ?? undefined)
    .optional(),
  /** The tools that the expert may use, and those that it may not. */
  tools: z.object({ allow: z.array(words).optional(), deny: z.array(words).optional() }).optional(),
});

/** A role that the agent can take. */
export type ExpertRecord = z.infer<typeof expertRecord>;

const answer = z.object({ etag: words, experts: z.array(expertRecord) });

/** Keeps the published experts in the agent's home, beside the user's own. */
export async function syncExperts({ homeDir, baseUrl, appVersion, log }: SyncOptions): Promise<SyncOutcome> {
  const file = join(homeDir, 'tavrel', 'experts', 'remote.json');
  // A missing or damaged file just means that no etag is known.
  const known = z.object({ etag: words }).safeParse(
    await readFile(file, 'utf8')
      .then(JSON.parse)
      .catch(() => undefined),
  );
  const url = distributionAddress(baseUrl, '/api/qel/experts', { appVersion });
  return syncList(
    'experts',
    { url, etag: known.data?.etag, schema: answer, log },
    async ({ etag, experts }) => {
      const content = { schemaVersion: 1, etag, syncedAt: new Date().toISOString(), experts };
      try {
        await writeWholeFile(file, JSON.stringify(content, null, 2));
      } catch (error) {
        throw failedAt('落盘失败', error);
      }
    },
  );
}
