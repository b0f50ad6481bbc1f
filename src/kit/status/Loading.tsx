import type { CSSProperties } from 'react';
import './loading.css';

export function Spinner({ size = 16 }: { size?: number }) {
  return (
    <span
      role="progressbar"
      aria-label="加载中"
      className="cx-spinner"
      style={{ width: size, height: size }}
    />
  );
}

export interface SkeletonProps {
  width?: CSSProperties['width'];
  height?: CSSProperties['height'];
  radius?: number;
}

/** A block that stands where content is going to be. */
export function Skeleton({ width = '100%', height = 16, radius = 6 }: SkeletonProps) {
  return <span aria-hidden className="cx-skeleton" style={{ width, height, borderRadius: radius }} />;
}
