const whenNoBar = 96;

/** How far from the window's bottom a message stands clear of the console's bottom bar, in px. */
export function measureBottomBarOffset(): number {
  const bars = document.querySelectorAll<HTMLElement>('[data-bottombar-bar]:not([data-bottombar-collapsed])');
  const tops = [...bars]
    .filter(bar => bar.dataset.bottombarDocked !== 'left')
    .map(bar => bar.getBoundingClientRect())
    .filter(({ height }) => height > 0)
    .map(({ top }) => top);
  return tops.length === 0 ? whenNoBar : Math.max(8, window.innerHeight - Math.min(...tops) + 12);
}
