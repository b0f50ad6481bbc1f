/**
 * The orders that only this page knows the outcome of: their upstream answers with the result itself, or hasn't named a
 * task yet. They are lost when the page ends, though they may be charged.
 */
export const inTheAir = new Set<string>();
