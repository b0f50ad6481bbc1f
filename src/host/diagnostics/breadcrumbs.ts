/*
 * Keeps the most recent steps in memory, each stamped with its arrival time, stripped of secrets
 * and shortened, until a report asks for a copy.
 */
import { maskSecrets } from '@/common/redact';

export interface Breadcrumb {
  /** ISO time of arrival. */
  t: string;
  kind: string;
  detail: string;
}

const limit = 50;

/** The user's last steps, for whoever has to explain a crash. */
export function createBreadcrumbs(now = () => new Date()) {
  const ring: Breadcrumb[] = [];
  return {
    add(step: unknown) {
      const { kind, detail } = (step ?? {}) as { kind?: unknown; detail?: unknown };
      if (typeof kind !== 'string') return;
      // Masking comes before the cut to 200 characters, because half a secret would no longer be
      // recognised.
      const text = typeof detail === 'string' ? maskSecrets(detail) : '';
      ring.push({ t: now().toISOString(), kind: kind.slice(0, 40), detail: text.slice(0, 200) });
      if (ring.length > limit) ring.shift();
    },
    list: (): readonly Breadcrumb[] => [...ring],
  };
}

export type Breadcrumbs = ReturnType<typeof createBreadcrumbs>;
