/** Two frames of one picture, joined as nodes on a canvas are. */
export function BrandMark({ size = 32 }: { size?: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 32 32" fill="none" aria-hidden>
      <rect x="3" y="8" width="15" height="15" rx="4.5" fill="var(--brand)" opacity="0.35" />
      <rect x="14" y="4" width="15" height="15" rx="4.5" fill="var(--brand)" />
      <path
        d="M10.5 23v1.5a3.5 3.5 0 0 0 3.5 3.5h7.5"
        stroke="var(--brand)"
        strokeWidth="2.5"
        strokeLinecap="round"
      />
    </svg>
  );
}
