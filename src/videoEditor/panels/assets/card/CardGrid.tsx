import type { ReactNode } from 'react';

/**
 * As many columns of at least `minWidth` as fit; they share the rest. A narrow panel gets two smaller ones, since
 * a single card would fill it.
 */
export function CardGrid({ minWidth = '96px', children }: { minWidth?: string; children: ReactNode }) {
  const narrowest = `clamp(64px, 50% - var(--sp-2), ${minWidth})`;
  return (
    <div className="cx-stack" style={{ gridTemplateColumns: `repeat(auto-fill, minmax(${narrowest}, 1fr))` }}>
      {children}
    </div>
  );
}
