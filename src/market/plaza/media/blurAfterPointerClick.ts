import type { MouseEvent } from 'react';

/** A click by the pointer leaves no focus ring behind; one by the keyboard keeps its place. */
export function blurAfterPointerClick({ detail, currentTarget }: MouseEvent<HTMLElement>): void {
  if (detail > 0) currentTarget.blur();
}
