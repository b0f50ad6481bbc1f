/*
 * Draws icons as inline SVG on a shared grid of 24 by 24 units. `Drawing` scales that grid to
 * `size` and strokes in the text colour, so each icon only supplies its shapes.
 */
import { type ReactNode, useId } from 'react';

interface IconProps {
  size?: number;
  strokeWidth?: number;
}

function Drawing({ size = 32, title, children }: IconProps & { title: string; children: ReactNode }) {
  return (
    <svg aria-hidden width={size} height={size} viewBox="0 0 24 24" fill="none" stroke="currentColor">
      <title>{title}</title>
      {children}
    </svg>
  );
}

/** A circle behind a square. */
export function ShapeIcon({ size, strokeWidth = 1.5 }: IconProps) {
  // Ids hold for the whole document, so two of these icons with one fixed id would share a clip
  // path.
  const clipId = useId();
  // The square has no fill, so the circle is clipped to the strips above and left of 8.75, where
  // the square begins; otherwise it would show through.
  return (
    <Drawing size={size} title="形状">
      <clipPath id={clipId}>
        <path d="M0 0h24v8.75H8.75V24H0z" />
      </clipPath>
      <circle cx="8.5" cy="8.5" r="7.75" strokeWidth={strokeWidth} clipPath={`url(#${clipId})`} />
      <rect x="8.75" y="8.75" width="14.5" height="14.5" strokeWidth={strokeWidth} />
    </Drawing>
  );
}

export function MirrorIcon({ size }: IconProps) {
  // Radius 11.2 plus half the stroke, 0.8, makes 12, so the ring just touches the edge of the
  // grid. The path fills its right half.
  return (
    <Drawing size={size} title="镜像">
      <circle cx="12" cy="12" r="11.2" strokeWidth="1.6" />
      <path d="M12 .8a11.2 11.2 0 0 1 0 22.4z" fill="currentColor" stroke="none" />
    </Drawing>
  );
}

export function SquarePlusIcon({ size }: IconProps) {
  // The outline breaks off at 13 on the right and bottom sides, which leaves the corner free for
  // the plus.
  return (
    <Drawing size={size} title="方形加号">
      <path
        strokeWidth="1.846"
        d="M13 23.077H3.692a2.769 2.769 0 0 1-2.769-2.769V3.692A2.769 2.769 0 0 1 3.692.923h16.616a2.769 2.769 0 0 1 2.769 2.769V13"
      />
      <path strokeWidth="1.503" d="M20.243 16.486V24M16.486 20.243H24" />
    </Drawing>
  );
}
