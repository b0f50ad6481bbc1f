import { coverPlaces } from '../covers/covers';

const whenNoBar = 96;

/** How far from the window's bottom a message stands clear of the console, in px. */
export function measureBottomBarOffset(): number {
  const tops = coverPlaces('console').map(({ top }) => top);
  return tops.length === 0 ? whenNoBar : Math.max(8, window.innerHeight - Math.min(...tops) + 12);
}
