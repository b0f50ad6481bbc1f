/** A path with a query of those fields that have a value. */
export function withQuery(path: string, fields: object): string {
  const pairs = Object.entries(fields).filter(([, value]) => value != null && value !== '');
  return pairs.length
    ? `${path}?${new URLSearchParams(pairs.map(([name, value]) => [name, String(value)]))}`
    : path;
}

/** A part of a path that comes from outside. */
export const part = encodeURIComponent;

export interface PageQuery {
  /** From 1. */
  page?: number;
  page_size?: number;
}
