import { useState } from 'react';
import { useNow } from './useNow';

/** Whole seconds since a moment, counted on while the component shows; without one since it first showed. */
export function useSecondsSince(startedAt?: number): number {
  const [mountedAt] = useState(Date.now);
  return Math.max(0, Math.floor((useNow(1000) - (startedAt ?? mountedAt)) / 1000));
}
