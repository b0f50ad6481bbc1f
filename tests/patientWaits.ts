import { vi } from 'vitest';

const { waitFor, waitUntil } = vi;
const timeout = 10_000;

/** The usual second is over early while all tests run. */
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout, ...options });
vi.waitUntil = (callback, options) =>
  waitUntil(callback, typeof options === 'number' ? options : { timeout, ...options });
