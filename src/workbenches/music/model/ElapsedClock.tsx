import { useSecondsSince } from '@/kit/useSecondsSince';
import { formatSongTime } from './labels';

/** Counts up by itself: nothing around it redraws. */
export const ElapsedClock = ({ since }: { since: number }) => (
  <time>{formatSongTime(useSecondsSince(since))}</time>
);
