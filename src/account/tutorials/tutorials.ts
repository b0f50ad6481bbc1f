import { isRecord, recordsIn } from '@/common/isRecord';
import { publicAdminApi } from '@/platform/adminApi';
import { webLinkOf } from '@/platform/openLink';

export interface TutorialEntry {
  id: string | number;
  title: string;
  description?: string;
  type: 'video' | 'markdown';
  content_md: string | null;
  video_url: string | null;
  [field: string]: unknown;
}

export interface TutorialCategory {
  name?: string;
  /** The feature whose own button offers these tutorials. */
  feature_key?: string;
  tutorials: TutorialEntry[];
  [field: string]: unknown;
}

const keptMs = 300_000;

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

function toEntry(raw: Record<string, unknown>): TutorialEntry {
  return {
    ...raw,
    id: typeof raw.id === 'number' ? raw.id : String(raw.id ?? raw.title),
    title: textOrNull(raw.title) ?? '',
    description: textOrNull(raw.description) ?? undefined,
    type: raw.type === 'markdown' ? 'markdown' : 'video',
    content_md: textOrNull(raw.content_md),
    video_url: textOrNull(raw.video_url),
  };
}

/** The published tutorials, asked for once at a time. A failure answers none, and leaves the last list in place. */
export function createTutorialFetcher(request: () => Promise<unknown>, now = Date.now) {
  let kept: { at: number; categories: TutorialCategory[] } | undefined;
  let pending: Promise<TutorialCategory[]> | undefined;

  async function ask(): Promise<TutorialCategory[]> {
    const answer = await request().catch(() => undefined);
    if (!isRecord(answer) || answer.success !== true) return [];
    const categories = recordsIn(isRecord(answer.data) && answer.data.categories).map(category => ({
      ...category,
      tutorials: recordsIn(category.tutorials).map(toEntry),
    }));
    kept = { at: now(), categories };
    return categories;
  }

  return async ({ force = false } = {}): Promise<TutorialCategory[]> => {
    if (!force && kept && now() - kept.at < keptMs) return kept.categories;
    pending ??= ask().finally(() => {
      pending = undefined;
    });
    return pending;
  };
}

export const fetchFeatureTutorials = createTutorialFetcher(() =>
  publicAdminApi('GET', '/api/tutorials/public?types=video,markdown'),
);

const documentHosts = /(^|\.)(feishu\.cn|larksuite\.com)$/;

/** An entry whose address, or whose whole text, is a link to a shared document is read there. */
export function outsideDocumentOf({ video_url, content_md }: TutorialEntry): string | undefined {
  return [video_url, content_md]
    .map(webLinkOf)
    .find(link => link && !/\s/.test(link) && documentHosts.test(new URL(link).hostname));
}
