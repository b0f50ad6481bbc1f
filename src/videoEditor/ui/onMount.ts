// For the `ref` of elements that take the keyboard or the eye as soon as they are shown.

export function focusOnMount(element: HTMLElement | null): void {
  element?.focus({ preventScroll: true });
}

export function bringIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
