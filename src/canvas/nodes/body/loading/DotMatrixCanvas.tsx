import { useEffect, useRef } from 'react';
import { type DotMatrix, startDotMatrix } from './dotMatrix';

const usualPadding = [12, 12, 36, 12] as const;

type DotMatrixCanvasProps = Omit<DotMatrix, 'padding'> & Partial<DotMatrix> & { className?: string };

/** Dots with a wave running through them. */
export function DotMatrixCanvas({ cols, rows, padding = usualPadding, className }: DotMatrixCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    if (canvas.current) return startDotMatrix(canvas.current, { cols, rows, padding });
  }, [cols, rows, padding]);
  return (
    <div className={className} aria-hidden>
      <canvas ref={canvas} />
    </div>
  );
}
