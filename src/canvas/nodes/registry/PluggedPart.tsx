import { type ReactNode, Suspense } from 'react';
import { PartBoundary } from '@/kit/late/PartBoundary';

interface PluggedPartProps {
  children: ReactNode;
  /** Shown in place of a part that failed. */
  failed?: ReactNode;
}

/** Holds a part that loads on demand. One that fails takes neither its node nor the canvas with it. */
export function PluggedPart({ children, failed }: PluggedPartProps) {
  return (
    <PartBoundary failed={failed}>
      <Suspense>{children}</Suspense>
    </PartBoundary>
  );
}
