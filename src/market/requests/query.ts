import { queryText } from '@/account/siteRequests';

/** A path with a query of those fields that have a value. */
export const withQuery = (path: string, fields: object): string => path + queryText(fields);

/** A part of a path that comes from outside. */
export const part = encodeURIComponent;

export interface PageQuery {
  /** From 1. */
  page?: number;
  page_size?: number;
}
