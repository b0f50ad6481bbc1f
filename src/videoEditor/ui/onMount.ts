// For the `ref` of what takes the keyboard or the eye as soon as it is shown.

export function focusOnMount(element: HTMLElement | null): void {
  element?.focus({ preventScroll: true });
}

export function focusAndSelect(field: HTMLInputElement | HTMLTextAreaElement | null): void {
  focusOnMount(field);
  field?.select();
}

export function bringIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
