import { vi } from 'vitest';

const { waitFor, waitUntil } = vi;
const timeout = 10_000;

/** The usual second is over early while all tests run. */
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === 'number' ? options : { timeout, ...options });
vi.waitUntil = (callback, options) =>
  waitUntil(callback, typeof options === 'number' ? options : { timeout, ...options });

/**
 * Each time a wait looks again, it would move a test's fake clock on. On a busy machine it looks more often, and what
 * the test expects to stand would be gone. Only the test itself moves its clock.
 */
vi.isFakeTimers = () => false;
