/** The T of Tavrel, built of two blocks as on a canvas. The page's icon (`public/favicon.svg`) is the same. */
export function BrandMark({ size }: { size: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 32 32" aria-hidden>
      <rect width="32" height="32" rx="9" fill="var(--brand)" />
      <g fill="var(--on-brand)">
        <rect x="6.5" y="7.5" width="19" height="6.5" rx="2" />
        <rect x="12.75" y="16" width="6.5" height="9.5" rx="2" />
      </g>
    </svg>
  );
}
