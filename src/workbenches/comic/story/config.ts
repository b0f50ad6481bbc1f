/** What the account site says about comics. */
export interface ComicConfig {
  prompt_set?: { version?: string | number; blocks?: unknown };
  models?: unknown;
  styles?: unknown;
  tutorial_url?: string;
  image_concurrency?: number | null;
  fetched_at?: number;
}

/** As it was fetched last; nothing before that. */
export const readCachedComicConfig = (): ComicConfig | undefined => undefined;
